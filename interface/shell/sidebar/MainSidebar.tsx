/*
 * Stacks the navigation menu, the workspace switcher and the footer links. The switcher loads its
 * own list over the bridge and keeps it in local state, while the workspace path and the active
 * section come from the session state. The footer reads neither: it is given the active section
 * and a callback, and reports which link was pressed.
 */
import { CircleQuestionMark, Info } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { WorkspaceListing } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import type { SectionId } from '../../session/store';
import { switchWorkspace } from '../../session/switchWorkspace';
import { Button, Select } from '../../ui';
import { useSession, useSessionState } from '../useSession';
import { MainNavList } from './MainNavList';
import styles from './MainSidebar.module.css';

/** The left sidebar: navigation menu, workspace switcher, and links to "About" and "Help". */
export function MainSidebar() {
  const { callbacks } = useSession();
  const activeSection = useSessionState((state) => state.activeSection);
  return (
    <>
      <MainNavList />
      <WorkspaceSwitcher />
      <SidebarFooter activeSection={activeSection} onSectionChange={callbacks.onSectionPress} />
    </>
  );
}

/** Shown only if there is more than one workspace. */
function WorkspaceSwitcher() {
  const t = useTranslation();
  const { ctx } = useSession();
  // `activeSection` reloads the list after a visit to the settings, where workspaces are renamed and deleted.
  const { workspacePath, activeSection } = useSessionState((state) => ({
    workspacePath: state.workspacePath,
    activeSection: state.activeSection,
  }));
  // Null until the first answer arrives; the switcher stays hidden until then.
  const [listing, setListing] = useState<WorkspaceListing | null>(null);
  useEffect(() => {
    // Each run of the effect has its own flag, cleared by the cleanup. A slow answer for the
    // previous workspace or section therefore can't overwrite a newer list.
    let isCurrent = true;
    ctx.bridge.workspace.listDirectories().then(
      (answer) => {
        if (isCurrent) setListing(answer);
      },
      () => {}, // If the list can't be loaded, the previous one stays.
    );
    return () => {
      isCurrent = false;
    };
  }, [ctx, workspacePath, activeSection]);

  // Has to come after the hooks, which must run even while nothing is shown.
  if (!listing || listing.recent.length < 2) return null;
  // Used twice: as the visible caption, which is hidden from screen readers, and as the hidden
  // label of the select, so that it is announced once.
  const label = t('settings.workspaces');
  return (
    <div className={styles.workspaces}>
      <span className="caps" aria-hidden="true">
        {label}
      </span>
      <Select
        label={label}
        hideLabel
        value={listing.activePath}
        options={listing.recent.map(({ path, name }) => ({ value: path, label: name }))}
        onChange={(path) => void switchWorkspace(ctx, path).catch(console.error)}
      />
    </div>
  );
}

export function SidebarFooter({
  activeSection,
  onSectionChange,
}: {
  activeSection: SectionId;
  onSectionChange(section: SectionId): void;
}) {
  const t = useTranslation();
  // The narrow type of `section` limits the translation keys built below to `nav.about` and
  // `nav.help`. For the link that isn't current, `aria-current` is undefined, so React leaves the
  // attribute out.
  const link = (section: 'about' | 'help', icon: typeof Info) => (
    <Button
      tone="plain"
      icon={icon}
      aria-current={activeSection === section ? 'page' : undefined}
      onClick={() => onSectionChange(section)}
    >
      {t(`nav.${section}`)}
    </Button>
  );
  return (
    <footer className={styles.footer}>
      {link('about', Info)}
      {link('help', CircleQuestionMark)}
    </footer>
  );
}
