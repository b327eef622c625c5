/*
 * Ties a vant image preview to a layer of the page: each side gets a callback that reaches the
 * other.
 */
import 'vant/es/overlay/index.css'
import 'vant/es/popup/index.css'
import 'vant/es/loading/index.css'
import 'vant/es/swipe/index.css'
import 'vant/es/swipe-item/index.css'
import 'vant/es/image/index.css'
import 'vant/es/image-preview/index.css'
import { showImagePreview } from 'vant'
import { addLayer } from '../wayBack/layers'

/** Full screen, alone; a tap closes it. */
export function showPhoto(address: string): void {
  const preview = showImagePreview({
    images: [address],
    showIndex: false,
    closeOnPopstate: false,
    // Wrapped in a function because `gone` gets its value only after this call returns.
    onClose: () => gone(),
  })
  const gone = addLayer(() => preview?.close())
}
