import { Button } from '../toolbar/Button'
import type { PlacedButton } from './toolButton'

/** Switches off what doesn't go together with a button that is being switched on. */
export function endOthers(all: Iterable<PlacedButton>, chosen: PlacedButton): void {
  const { beside } = chosen.record
  if (!beside) return
  for (const other of all) {
    const { id, beside: others } = other.record
    if (other === chosen || !others || beside.includes(id)) continue
    for (const { state, button } of [other, ...other.choices]) {
      if (!state?.isOn()) continue
      state.turn(false, true)
      button.setState(state.isOn() ? Button.State.ACTIVE : Button.State.INACTIVE)
    }
  }
}
