import { CubrixUi } from './CubrixUi'
import { GuiViewer3D } from './gui/GuiViewer3D'
import { LayersPanel } from './panels/LayersPanel'
import { ModelStructurePanel } from './panels/ModelStructurePanel'
import { ObjectContextMenu } from './panels/ObjectContextMenu'
import { PropertyPanel } from './panels/PropertyPanel'
import { RenderOptionsPanel } from './panels/RenderOptionsPanel'
import { SettingsPanel } from './panels/SettingsPanel'
import { ViewerSettingTab } from './panels/settingRows'
import { ViewerLayersPanel } from './panels/ViewerLayersPanel'
import { ViewerModelStructurePanel } from './panels/ViewerModelStructurePanel'
import { ViewerObjectContextMenu } from './panels/ViewerObjectContextMenu'
import { ViewerPropertyPanel } from './panels/ViewerPropertyPanel'
import { ViewerSettingsPanel } from './panels/ViewerSettingsPanel'
import { stringToDOM } from './stringToDOM'
import { Button } from './toolbar/Button'
import { ComboButton } from './toolbar/ComboButton'
import { Control } from './toolbar/Control'
import { ControlGroup } from './toolbar/ControlGroup'
import { RadioButtonGroup } from './toolbar/RadioButtonGroup'
import { ToolBar } from './toolbar/ToolBar'
import { AlertBox } from './widgets/AlertBox'
import { Browser } from './widgets/Browser'
import { BrowserDelegate } from './widgets/BrowserDelegate'
import { ContextMenu } from './widgets/ContextMenu'
import { DockingPanel, ViewerPanelMixin } from './widgets/DockingPanel'
import { HudMessage } from './widgets/HudMessage'
import { OptionCheckbox } from './widgets/OptionCheckbox'
import { OptionDropDown } from './widgets/OptionDropDown'
import { OptionSlider } from './widgets/OptionSlider'
import { ProgressBar } from './widgets/ProgressBar'
import { Tree } from './widgets/Tree'
import { TreeDelegate } from './widgets/TreeDelegate'

/** What classic host pages find of this floor, by the path of the namespace. */
export const published = {
  'Kelvoran.Viewing.UI': {
    Button,
    ComboButton,
    Control,
    ControlGroup,
    DockingPanel,
    LayersPanel,
    ModelStructurePanel,
    ObjectContextMenu,
    PropertyPanel,
    RadioButtonGroup,
    SettingsPanel,
    ToolBar,
    Tree,
    TreeDelegate,
  },
  'Kelvoran.Viewing.Extensions': {
    ViewerLayersPanel,
    ViewerModelStructurePanel,
    ViewerObjectContextMenu,
    ViewerPanelMixin,
    ViewerPropertyPanel,
    ViewerSettingsPanel,
    ViewerSettingTab,
  },
  'Kelvoran.Viewing.Private': {
    CubrixUi,
    GuiViewer3D,
    AlertBox,
    Browser,
    BrowserDelegate,
    ContextMenu,
    HudMessage,
    OptionCheckbox,
    OptionDropDown,
    OptionSlider,
    ProgressBar,
    RenderOptionsPanel,
    Tree,
    TreeDelegate,
  },
  globalThis: { stringToDOM },
}
