import { HudMessage } from '../../ui/widgets/HudMessage'

/** Milliseconds. */
const MESSAGE_TIME = 2000

/** A message for a moment, in place of any other. Both are locale keys. */
export function showBriefly(container: HTMLElement, msgTitleKey: string, messageKey: string): void {
  HudMessage.dismiss()
  HudMessage.displayMessage(container, { msgTitleKey, messageKey })
  const [shown] = HudMessage.instances
  setTimeout(() => {
    if (shown && HudMessage.instances.includes(shown)) HudMessage.dismiss()
  }, MESSAGE_TIME)
}
