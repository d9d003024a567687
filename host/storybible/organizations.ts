import type { OrganizationSaveInput } from '../../shared/records';
import { mapOrganization } from '../database/rows/mappers';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { removeLinksOf } from './links';
import { getOrganizations } from './lists';
import { removeEntityRichSidecarRows } from './richText/sidecar';
import { fieldsOf, recordReaders, writeRow } from './rows';
import { persistEntityMutation, writeRichEntity } from './saveFrame';

const { byId: getOrganizationById, latest: getLatestOrganization } = recordReaders(
  'organizations',
  'Organization',
  mapOrganization,
);

const DETAILS = ['organizationType', 'purpose', 'leader', 'members', 'resources'] as const;

const writeOrganization = (ws: WorkspaceDatabase, input: OrganizationSaveInput): string =>
  writeRow(ws.database, 'organizations', input, {
    manuscriptId: input.manuscriptId || null,
    name: input.name.trim() || 'Unnamed Organization',
    ...fieldsOf(input, DETAILS, ''),
    customFields: JSON.stringify(input.customFields ?? {}),
  });

const saveOrganization = (ws: WorkspaceDatabase, input: OrganizationSaveInput) =>
  persistEntityMutation(ws, () => ({
    organization: writeRichEntity(ws, input, {
      entityType: 'organization',
      read: getOrganizationById,
      write: writeOrganization,
    }),
    organizations: getOrganizations(ws, input.projectId),
  }));

const deleteOrganization = (ws: WorkspaceDatabase, { organizationId }: { organizationId: string }) =>
  persistEntityMutation(ws, () => {
    const { id, projectId } = getOrganizationById(ws, organizationId);
    removeEntityRichSidecarRows(ws.database, { entityType: 'organization', entityId: id });
    ws.database.run('DELETE FROM organizations WHERE id = :id', { ':id': id });
    removeLinksOf(ws.database, 'organization', id);
    return getOrganizations(ws, projectId);
  });

export const organizationOperations = {
  coordinated: { saveOrganization, deleteOrganization },
  direct: {
    getOrganizations,
    getOrganizationsByProject: getOrganizations,
    getOrganizationById,
    getLatestOrganization,
  },
};
