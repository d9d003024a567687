import { MenuLabel } from '../../ui';

/** Heads a section of the add-to-book menu. */
export const MenuSectionLabel = ({ label }: { label: string }) => <MenuLabel>{label}</MenuLabel>;

/** Heads a region of the book writing sidebar: front matter, manuscript, back matter. */
export const MatterRegionLabel = ({ label }: { label: string }) => <h3 className="caps">{label}</h3>;
