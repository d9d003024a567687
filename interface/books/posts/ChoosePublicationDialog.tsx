import { Folder } from 'lucide-react';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, Dialog, List, Row } from '../../ui';

/** Asks to which newsletter a new issue belongs. */
export function ChoosePublicationDialog({
  publications,
  onClose,
  onChoose,
}: {
  publications: DocumentRecord[];
  onClose(): void;
  onChoose(publicationId: string): void;
}) {
  const t = useTranslation();
  return (
    <Dialog
      title={t('misc.newsletters.choosePublicationTitle')}
      line={t('misc.newsletters.choosePublicationHint')}
      actions={
        <Button tone="plain" size="large" onClick={onClose}>
          {t('common.cancel')}
        </Button>
      }
    >
      <List>
        {publications.map(({ id, title }) => (
          <Row key={id} icon={Folder} onClick={() => onChoose(id)}>
            {title}
          </Row>
        ))}
      </List>
    </Dialog>
  );
}
