import { expect, inject, onTestFinished, test } from 'vitest'
import { Front } from '../fixtures/Front'
import { enterProject, openPhone, pressBack, servers } from './phone'

const KIND = 'type=%E8%BF%9B%E5%BA%A6'

/** A browser has six connections for a server, and keeps the pages that were left. Each of these asks for two things. */
test.each([
  ['questions', '/user', (visit: number) => `aboutUs.html?${visit}`],
  ['pictures', '/static/gone/', (visit: number) => `cyPageDet.html?${KIND}&pageindex=1&id=${visit}`],
])(
  '%s that a dead line has swallowed end with their page, and are asked for again when it comes back',
  async (_, path, page) => {
    const front = new Front(inject('site'))
    await front.open()
    onTestFinished(() => front.close())
    const { members } = await servers.addProject({
      projectName: '慢线',
      members: [{ name: '孙丽' }],
      tasks: [0, 1, 2].map((id) => ({
        title: '放线',
        images: `/icon.png,/static/gone/${id}a.jpg,/static/gone/${id}b.jpg`,
      })),
    })
    const phone = await openPhone(front.address)
    await enterProject(phone, members[0])
    front.standIn = (asked) => asked.startsWith(path)
    const swallowed = () => front.asked.filter((asked) => asked.startsWith(path)).length
    for (const visit of [0, 1, 2]) {
      // As a link does. The browser's own way to an address would throw the former page away.
      await phone.evaluate((address) => location.assign(address), `/view/${page(visit)}`)
      await expect.poll(swallowed).toBe(2 * visit + 2)
    }
    front.standIn = undefined
    await phone.evaluate((address) => location.assign(address), `/view/cyPage.html?${KIND}`)
    await phone.getByRole('link', { name: '放线' }).first().waitFor()

    const before = swallowed()
    await pressBack(phone)
    await expect.poll(swallowed).toBeGreaterThan(before)
  },
)
