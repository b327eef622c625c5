import { type Component, createApp } from 'vue'

/** Every page's script begins here. */
export function startPage(page: Component): void {
  createApp(page).mount('#app')
}
