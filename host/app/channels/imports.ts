import { randomUUID } from 'node:crypto';
import type { Handlers } from '../../../shared/bridge';
import { type PreviewedPlan, withOpeningTitle } from '../../import/manuscriptPlan';
import { analyzeManuscriptInWorker } from '../../import/readInWorker';
import { translate } from '../../shell/language';
import type { LorewickDatabase } from '../../workspace/lorewickDatabase';
import { appState, clearWorkspaceCaches, getDatabase, onWorkspaceChange } from '../appState';
import { withAppLevelState } from '../overlay';
import { requireSavedText } from '../workspaces';
import type { Sender } from './sender';

interface PendingImport {
  database: LorewickDatabase;
  plan: PreviewedPlan;
  projectId: string;
  manuscriptId: string;
}

/** Manuscripts that have been analyzed, but whose import the author hasn't confirmed yet. */
const pendingManuscriptImports = new Map<string, PendingImport>();
onWorkspaceChange(() => pendingManuscriptImports.clear());

const FILTERS = {
  docx: { name: 'Word document', extensions: ['docx'] },
  md: { name: 'Markdown', extensions: ['md'] },
};

export const manuscriptImport = {
  async analyzeBookManuscript({ projectId, manuscriptId, format }) {
    const database = getDatabase();
    if (!database.hasBookManuscript(projectId, manuscriptId))
      throw new Error('The selected Book is not available.');
    if (!Object.hasOwn(FILTERS, format)) throw new Error('Choose DOCX or Markdown.');
    const [path] = await appState.shell.openDialog({
      title: translate('Import manuscript'),
      choose: 'file',
      filters: [FILTERS[format]],
    });
    if (path === undefined) return null;
    const plan = withOpeningTitle(await analyzeManuscriptInWorker(path), translate('Opening'));
    if (plan.sourceType !== format) throw new Error('Choose the selected file format.');
    const analysisId = randomUUID();
    pendingManuscriptImports.set(analysisId, { database, plan, projectId, manuscriptId });
    return { analysisId, ...plan.preview };
  },
  cancelBookManuscriptImport(analysisId) {
    pendingManuscriptImports.delete(analysisId);
  },
  async confirmBookManuscriptImport({ analysisId, projectId, manuscriptId, mode }) {
    const pending = pendingManuscriptImports.get(analysisId);
    const isCurrent =
      pending?.database === getDatabase() &&
      pending.projectId === projectId &&
      pending.manuscriptId === manuscriptId;
    if (!isCurrent) throw new Error('This import preview expired. Choose the file again.');
    if (!['detected', 'single-chapter'].includes(mode)) throw new Error('Invalid import mode.');
    pendingManuscriptImports.delete(analysisId);
    return pending.database.importBookManuscript(projectId, manuscriptId, pending.plan, mode);
  },
} satisfies Partial<Handlers<Sender>['documents']> & ThisType<Sender>;

export const atticusImport = {
  async importAtticusBackup() {
    const [path] = await appState.shell.openDialog({
      title: translate('Import Atticus backup'),
      choose: 'file',
      filters: [{ name: 'Atticus backup', extensions: ['json'] }],
    });
    if (path === undefined) return { summary: null, canceled: true };
    const database = getDatabase();
    const summary = await database.importAtticusBackup(path, () => requireSavedText(this.window));
    clearWorkspaceCaches();
    return { summary, canceled: false, snapshot: withAppLevelState(await database.getWorkspaceSnapshot()) };
  },
} satisfies Partial<Handlers<Sender>['workspace']> & ThisType<Sender>;
