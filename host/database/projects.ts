import { randomUUID } from 'node:crypto';
import type { ProjectRecord } from '../../shared/records';
import { mapProject } from './rows/mappers';
import { getWorkspaceSetting, writeWorkspaceSetting } from './settings';
import type { WorkspaceDatabase } from './workspaceDatabase';

export interface NewProject {
  name: string;
  description?: string | null;
  projectType?: string | null;
}

export const listProjects = (ws: WorkspaceDatabase): ProjectRecord[] =>
  ws.database.rows('SELECT * FROM projects ORDER BY name, created_at').map(mapProject);

function findProject(ws: WorkspaceDatabase, id: string | null): ProjectRecord | null {
  const row = ws.database.first('SELECT * FROM projects WHERE id = :id', { ':id': id });
  return row && mapProject(row);
}

export function getProjectById(ws: WorkspaceDatabase, id: string): ProjectRecord {
  const project = findProject(ws, id);
  if (!project) throw new Error(`Project not found: ${id}`);
  return project;
}

/** The project that was chosen or created last, or else the oldest. Null in a workspace without projects. */
export function tryGetActiveProject(ws: WorkspaceDatabase): ProjectRecord | null {
  const chosen = findProject(ws, getWorkspaceSetting(ws, 'active_project_id'));
  if (chosen) return chosen;
  const oldest = ws.database.first('SELECT * FROM projects ORDER BY created_at LIMIT 1');
  return oldest && mapProject(oldest);
}

function getDefaultProject(ws: WorkspaceDatabase): ProjectRecord {
  const project = tryGetActiveProject(ws);
  if (!project) throw new Error('No project exists.');
  return project;
}

/** Creates a project and makes it the active one. Returns its id. The caller has to persist it. */
export function writeProject(ws: WorkspaceDatabase, input: NewProject): string {
  const id = randomUUID();
  ws.database.run(
    `INSERT INTO projects (id, name, description, project_type, created_at, updated_at)
     VALUES (:id, :name, :description, :type, :now, :now)`,
    {
      ':id': id,
      ':name': input.name.trim() || 'Untitled project',
      ':description': input.description ?? '',
      ':type': input.projectType ?? 'novel',
      ':now': new Date().toISOString(),
    },
  );
  writeWorkspaceSetting(ws, 'active_project_id', id);
  return id;
}

async function saveProject(
  ws: WorkspaceDatabase,
  input: Partial<NewProject> & { id: string },
): Promise<{ project: ProjectRecord }> {
  const stored = getProjectById(ws, input.id);
  ws.database.run(
    `UPDATE projects SET name = :name, description = :description, project_type = :type, updated_at = :now
     WHERE id = :id`,
    {
      ':id': input.id,
      ':name': input.name?.trim() || stored.name,
      ':description': input.description === undefined ? stored.description : input.description,
      ':type': input.projectType ?? stored.projectType,
      ':now': new Date().toISOString(),
    },
  );
  await ws.persist();
  return { project: getProjectById(ws, input.id) };
}

export const projectOperations = {
  coordinated: { saveProject },
  direct: { listProjects, getProjectById, tryGetActiveProject, getDefaultProject },
};
