import { Pencil } from 'lucide-react';
import { useState } from 'react';
import { isNewsletterManuscript } from '../../../shared/books/classification';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useOpenWorkspace } from '../../session/openWorkspace';
import { Button, Chip, IconButton, tooltip, useOpener } from '../../ui';
import { useToast } from '../../ui/toasts';
import { getLocalizedManuscriptKindLabel } from '../kinds/kindLabels';
import { ManageBookTypesDialog } from '../kinds/ManageBookTypesDialog';
import { useManuscriptKinds } from '../kinds/useManuscriptKinds';
import styles from './header.module.css';

type Kind = NonNullable<DocumentRecord['manuscriptKind']>;

export function BookHeaderKindField({
  book,
  onSave,
}: {
  book: DocumentRecord;
  onSave(kind: Kind): Promise<void>;
}) {
  const t = useTranslation();
  const { databasePath } = useOpenWorkspace();
  const { showToast } = useToast();
  const stored = book.manuscriptKind;
  const kinds = useManuscriptKinds({ ensureIds: [stored] });
  const [edited, setEdited] = useState<{ stored: Kind | null; isSaving: Kind | null } | null>(null);
  const [isManaging, setIsManaging] = useState(false);
  const isOpen = edited?.stored === stored;
  const opener = useOpener(isOpen);
  if (isNewsletterManuscript(book)) return null;

  const edit = (isSaving: Kind | null = null) => setEdited({ stored, isSaving });
  async function choose(kind: Kind) {
    if (kind === stored) return setEdited(null);
    edit(kind);
    try {
      await onSave(kind);
      setEdited(null);
    } catch {
      edit();
      showToast(t('common.couldNotSave'), 'error');
    }
  }

  if (!isOpen)
    return (
      <div className={styles.kind}>
        <Chip>{getLocalizedManuscriptKindLabel(stored, t, databasePath)}</Chip>
        <IconButton
          ref={opener}
          label={t('book.projectPage.editBookType')}
          icon={Pencil}
          size="small"
          onClick={() => edit()}
        />
      </div>
    );
  return (
    <section className={styles.kinds}>
      <header>
        <h2>{t('book.projectPage.bookType')}</h2>
        <Button tone="plain" size="small" onClick={() => setIsManaging(true)}>
          {t('book.projectPage.manageBookTypes')}
        </Button>
      </header>
      {kinds.map(({ id, label, description }) => (
        <span key={id} {...tooltip(description)}>
          <Chip
            large
            pressed={id === (edited.isSaving ?? stored)}
            disabled={edited.isSaving !== null}
            onClick={() => void choose(id as Kind)}
          >
            {label}
          </Chip>
        </span>
      ))}
      <Button tone="plain" onClick={() => setEdited(null)}>
        {t('common.cancel')}
      </Button>
      <ManageBookTypesDialog open={isManaging} onClose={() => setIsManaging(false)} />
    </section>
  );
}
