import { Button } from './toolbar/Button'
import { ComboButton } from './toolbar/ComboButton'
import { Control } from './toolbar/Control'
import { ControlGroup } from './toolbar/ControlGroup'
import { RadioButtonGroup } from './toolbar/RadioButtonGroup'
import { ToolBar } from './toolbar/ToolBar'

/** What classic host pages find of this floor, by the path of the namespace. */
export const published = {
  'Kelvoran.Viewing.UI': {
    Button,
    ComboButton,
    Control,
    ControlGroup,
    RadioButtonGroup,
    ToolBar,
  },
}
