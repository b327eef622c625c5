import 'vant/es/style/base.css'
import './app.css'
import { type Component, createApp } from 'vue'
import { showToast } from './dialogs'
import { ignoreSecondTaps } from './ignoreSecondTaps'
import { followPageWidth } from './rootFont'
import { runtime } from './runtime/runtime'
import { sessionHasChanged } from './session'

/** Every page's script begins here. A page of `fixedSize` does not grow with the phone. */
export async function startPage(page: Component, { fixedSize = false } = {}): Promise<void> {
  if (!fixedSize) followPageWidth()
  addEventListener('pageshow', ({ persisted }) => {
    // The browser kept the page as it was left, perhaps with another user's session.
    if (persisted && sessionHasChanged()) location.reload()
  })
  ignoreSecondTaps()
  // Some browsers show that a button is pressed (`:active`) only where somebody listens for touches.
  document.addEventListener('touchstart', () => {}, { passive: true })
  // Some parts of a page come when they are needed. The next tap asks for them again.
  addEventListener('vite:preloadError', () => showToast('网络连接失败'))
  await runtime.ready
  createApp(page).mount('#app')
}
