import type { EventDispatcher } from '../foundation/EventDispatcher'
import type { RenderModel } from '../scene/RenderModel'

/** Calls back once, at the first of these events of the model, and then listens no more. */
export function waitForModel(
  events: EventDispatcher,
  model: RenderModel,
  types: string[],
  act: (type: string) => void,
): void {
  const listen = (event: { type: string; model?: RenderModel }) => {
    if (event.model !== model) return
    for (const type of types) events.removeEventListener(type, listen)
    act(event.type)
  }
  for (const type of types) events.addEventListener(type, listen)
}
