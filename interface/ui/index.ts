export { Button, ButtonLink, type ButtonProps, IconButton, type IconButtonProps } from './Button';
export { Card, CardButton, ProgressBar } from './Card';
export { Avatar, Chip, type ChipProps, Status } from './Chip';
export { classes } from './classes';
export { ConfirmDialog, type ConfirmDialogProps, Dialog, type DialogProps } from './Dialog';
export { claimEscape, useEscape } from './escape';
export {
  Checkbox,
  type CheckboxProps,
  Field,
  SearchField,
  Select,
  type SelectOption,
  type SelectProps,
  Switch,
  TextArea,
  type TextAreaProps,
  TextField,
  type TextFieldProps,
} from './Field';
export { Fold } from './Fold';
export { keepTabInside, reveal, useKeptFocus, useOpener, useTurner, walkResults } from './focus';
export { List, Row, type RowProps } from './List';
export {
  Menu,
  MenuItem,
  type MenuItemProps,
  MenuLabel,
  MenuSeparator,
  PopupMenu,
  type PopupMenuProps,
  Submenu,
} from './Menu';
export { useOnce } from './once';
export { EmptyState, PageHead, Skeleton } from './Page';
export { type Anchor, type Place, Popup, PopupLayer, type PopupProps } from './Popup';
export {
  getIssueSeverityClasses,
  getStatusCalloutClasses,
  STATUS_ICONS,
  StatusCallout,
  type StatusTone,
} from './StatusCallout';
export { type Choice, SegmentedControl, Tabs } from './Tabs';
export { tooltip, tooltipAbove } from './tooltip';
export { Spinner, Waiting } from './Waiting';
export { useWindowEvent } from './windowEvent';
