import type { SessionContext } from '../context';
import type { UnsavedText } from '../unsavedWork';
import { navigateToGraphNode } from './links';

/** Shows a toast for each text that could not be saved, with a button that opens it. */
export function tellNotSaved(ctx: SessionContext, texts: readonly UnsavedText[]): void {
  for (const text of texts) {
    const name = text.label || ctx.t('editor.panel.title.placeholder');
    const run = () => void navigateToGraphNode(ctx, { ...text, color: '' });
    ctx.showToast(ctx.t(`common.notSaved.${text.type}`, { name }), 'error', {
      dedupeKey: `not saved ${text.id}`,
      action: { label: ctx.t('common.open'), run },
    });
  }
}
