import type { CharacterSaveInput } from '../records';

/** What the save of a character must name, as it stands when the author has only given a name. */
export const blankCharacter = {
  role: 'supporting',
  description: '',
  biography: '',
  personality: '',
  appearance: '',
  goals: '',
  fears: '',
  flaws: '',
  arc: '',
  povNotes: '',
  aliases: '',
  tags: '',
} satisfies Partial<CharacterSaveInput>;
