import { renderSVG } from 'uqr'
import type { Viewer3D } from '../../core/Viewer3D'
import { element, outsideLink, showKey } from '../../foundation/dom'
import { DockingPanel, ViewerPanelMixin } from '../../ui/widgets/DockingPanel'
import './remote.css'

/** Pixels. */
const WIDTH = 300
const HEIGHT = 375

/** Offers the controller's page as a link and as a QR code. */
export class PairingPanel extends DockingPanel {
  readonly link = outsideLink('', '')
  readonly qrImg = element('img', 'qr-img')

  constructor(viewer: Viewer3D) {
    super(viewer.container, 'remote-panel', 'Remote Control')
    this.link.className = 'url'
    showKey(this.link, 'Link')
    this.qrImg.alt = ''
    const body = element(
      'div',
      'body',
      {},
      element('p', '', { key: 'Go to this link' }),
      element('p', '', {}, this.link),
      element('p', '', { key: 'or' }),
      element('p', '', { key: 'Scan the QR code with your device' }),
      this.qrImg,
    )
    this.container.append(body)
  }

  /** In the middle of the viewer. Whoever has the address can steer it, so that no other server draws the code. */
  offer({ href, origin, pathname }: URL): void {
    this.link.href = href
    delete this.link.dataset.i18n
    this.link.textContent = origin + pathname
    const code = renderSVG(href, { ecc: 'H', border: 4 })
    this.qrImg.src = `data:image/svg+xml,${encodeURIComponent(code)}`
    const { width, height } = this.getContainerBoundingRect()
    const { style } = this.container
    Object.assign(style, {
      width: `${WIDTH}px`,
      height: `${HEIGHT}px`,
      left: `${Math.max(0, (width - WIDTH) / 2)}px`,
      top: `${Math.max(0, (height - HEIGHT) / 2)}px`,
    })
    this.setVisible(true)
  }
}

ViewerPanelMixin(PairingPanel)
