import { expect, test } from 'vitest'
import type { RenderModel } from '../scene/RenderModel'
import { recordingHost } from './recordingHost'
import { VktLoader } from './VktLoader'

// The test's server has no built worker: the library's own copy is used.
Object.assign(globalThis, { ENABLE_INLINE_WORKER: true, ENABLE_TRACE: false })

test.each(['house', 'office', 'tower'])('%s loads through real workers', async (name) => {
  const host = recordingHost()
  const loader = new VktLoader(host)
  const model = await new Promise<RenderModel>((resolve, reject) => {
    const refuse = (code: number, message: string) => reject(new Error(`${code} ${message}`))
    host.api.addEventListener('propertyDbLoaded', () => host.loaded[0] && resolve(host.loaded[0]))
    const complete = host.onLoadComplete
    host.onLoadComplete = (loaded) => {
      complete(loaded)
      if (loaded.isObjectTreeCreated()) resolve(loaded)
    }
    expect(loader.loadFile(`/data/models/${name}.vkt`, {}, () => host.heard.push('success'), refuse)).toBe(
      true,
    )
  })
  console.log(name, host.heard.filter((x) => !x.includes('%')).join(' '), loader.loadTime)
  const frags = model.getFragmentList()
  expect(frags.geomids.every((id) => id > 0)).toBe(true)
  console.log(
    frags.getCount(),
    model.getData().instanceTree?.getNodeName(model.getRootId()),
    JSON.stringify(model.getVisibleBounds()),
  )
})
