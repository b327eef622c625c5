/*
 * Shows a design document as a row of cards next to a viewer. Once the document has loaded, `show`
 * makes the cards and selects the default geometry. That first choice and a click on a card both
 * go through `application.selectItem`, and the observer then marks the card of the selected item.
 * Failures of the document and of its items end in `report`.
 */
import {
  Browser,
  BrowserDelegate,
  Document,
  ErrorHandler,
  GuiViewer3D,
  Initializer,
  runtime,
  ViewingApplication,
} from '../viewer/full'

type Item = ReturnType<Document['getRootItem']>
type Failure = Parameters<typeof ErrorHandler.reportError>[1]

const application = new ViewingApplication('building')
application.registerViewer(ViewingApplication.k3D, GuiViewer3D)

/** One for each model, sheet and view. */
class Cards extends BrowserDelegate<Item> {
  /**
   * The guid is the key of a card: the observer in `show` selects and finds cards by it.
   */
  override getNodeId({ guid = '' }: Item) {
    return guid
  }

  override getNodeClass() {
    return 'geometry'
  }

  /** With a viewing service, its document knows the address: `getThumbnailPath`. */
  override getThumbnail({ guid }: Item) {
    return `${guid}.jpg`
  }

  override onNodeClick(_: Browser<Item>, item: Item) {
    application.selectItem(item, undefined, report)
  }
}

// Where the viewer's own files lie.
runtime.JOV_RESOURCE_ROOT = `${location.origin}/`
Initializer({ env: 'Local' }, () => application.loadDocument('/models/bubble.json', show, report))

function show(design: Document): void {
  const models = Document.getSubItemsWithProperties(design.getRootItem(), { type: 'geometry' }, true)
  // Puts the views of a model directly behind it, so that their cards stay together.
  const items = models.flatMap((model) => [
    model,
    ...Document.getSubItemsWithProperties(model, { type: 'view' }),
  ])
  const cards = new Browser(new Cards(), items, 'cards')
  // Registered before the first selection below, so that the card of the default geometry is
  // marked too.
  application.addItemSelectedObserver({
    onItemSelected(_, { guid = '' }) {
      cards.setSelection([guid])
      // A phone is narrower than all cards.
      cards.idToElement.get(guid)?.scrollIntoView({ block: 'nearest', inline: 'center' })
    },
  })
  const first = application.getDefaultGeometry(models)
  if (first) application.selectItem(first, undefined, report)
}

function report(code: Failure, message: string, status?: number, statusText?: string): void {
  ErrorHandler.reportError(application.getViewerContainer(), code, message, status, statusText)
}
