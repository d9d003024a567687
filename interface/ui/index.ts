export { Button, ButtonLink, IconButton } from './Button';
export { Card, CardButton, ProgressBar } from './Card';
export { Avatar, Chip, Status } from './Chip';
export { classes } from './classes';
export { ConfirmDialog, Dialog } from './Dialog';
export { useEscape } from './escape';
export {
  Checkbox,
  Field,
  SearchField,
  Select,
  type SelectOption,
  type SelectProps,
  Switch,
  TextArea,
  TextField,
} from './Field';
export { Fold } from './Fold';
export {
  goToEnd,
  keepTabInside,
  onEnter,
  onLeave,
  restoreFocusWhenEnabled,
  reveal,
  useOpener,
  usePagerFocus,
  walkResults,
} from './focus';
export { List, Row } from './List';
export {
  Menu,
  MenuItem,
  MenuLabel,
  MenuSeparator,
  PopupMenu,
  Submenu,
} from './Menu';
export { useOnce } from './once';
export { EmptyState, PageHead, Skeleton } from './Page';
export { type PlacePopup, Popup, PopupLayer, type PopupProps } from './Popup';
export { ignoreStrayDoubleClicks } from './presses';
export {
  getIssueSeverityClasses,
  STATUS_ICONS,
  StatusCallout,
} from './StatusCallout';
export { SegmentedControl, Tabs } from './Tabs';
export { tooltip, tooltipAbove } from './tooltip';
export { Spinner, Waiting } from './Waiting';
export { useWindowEvent } from './windowEvent';
