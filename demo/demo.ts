import { ErrorHandler, GuiViewer3D, Initializer, runtime } from '../viewer/full'

/** A model beside this page, and the extensions that it is best seen with. */
interface Sample {
  id: string
  name: string
  file: string
  extensions?: string[]
}

const strip = document.querySelector('#samples') as HTMLElement
const viewer = new GuiViewer3D(document.querySelector('#building') as HTMLElement)
let hasOpened = false

// Where the viewer's own files lie.
runtime.JOV_RESOURCE_ROOT = `${location.origin}/`
Initializer({ env: 'Local' }, async () => {
  const failure = viewer.start()
  if (failure) {
    strip.remove()
    ErrorHandler.reportError(viewer.container, failure)
    return
  }
  const samples: Sample[] = await (await fetch('/models/samples.json')).json()
  for (const sample of samples) {
    const button = document.createElement('button')
    button.textContent = sample.name
    button.onclick = () => open(sample)
    strip.append(button)
  }
  const wanted = new URLSearchParams(location.search).get('sample')
  open(samples.find(({ id }) => id === wanted) ?? (samples[0] as Sample))
})

/** One viewer shows them all, one after the other. */
function open({ id, name, file, extensions }: Sample): void {
  // The first one may come with an invitation, which the viewer still has to read.
  if (hasOpened) history.replaceState(null, '', `?sample=${id}`)
  hasOpened = true
  for (const button of strip.children) {
    const isOpen = button.textContent === name
    button.ariaCurrent = String(isOpen)
    // A phone is narrower than the strip.
    if (isOpen) button.scrollIntoView()
  }
  viewer.tearDown()
  viewer.setUp({ extensions, defaultModelStructureTitle: name, viewableName: name })
  viewer.loadModel(`/models/${file}`, null, undefined, (code, message, status, statusText) =>
    ErrorHandler.reportError(viewer.container, code, message, status, statusText),
  )
}
