import type { CharacterRecord } from '../../../shared/records';
import { characterSaveInputFromForm, createEmptyCharacterForm } from './characterForm';

/** A stored character; its id is its name unless given. */
export const person = (name: string, change: Partial<CharacterRecord> = {}): CharacterRecord => ({
  ...(characterSaveInputFromForm('p', createEmptyCharacterForm('#a78bfa')) as CharacterRecord),
  id: name,
  name,
  createdAt: '2026-01-01T00:00:00.000Z',
  updatedAt: '2026-01-01T00:00:00.000Z',
  canonicalTags: [],
  ...change,
});
