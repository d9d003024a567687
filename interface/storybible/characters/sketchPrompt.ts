/**
 * Turns a character's name, role and notes into the text of an AI prompt. The fields are plain
 * strings, so a form that isn't stored yet can be passed as well as a record.
 */
interface SketchedCharacter {
  name: string;
  role: string;
  description: string;
  goals: string;
  fears: string;
  flaws: string;
  arc: string;
  appearance: string;
  personality: string;
  povNotes: string;
  aliases: string;
}

/** Asks for a few paragraphs about a character from what was noted about it, and from nothing else. */
export function buildCharacterSketchPrompt(character: SketchedCharacter): string {
  // An empty field returns `[]`, which `flatMap` drops together with its label. With only the
  // goals "Escape" filled in, the notes are the single line "Goals: Escape".
  const notes = [
    ['Description', character.description],
    ['Goals', character.goals],
    ['Fears', character.fears],
    ['Flaws', character.flaws],
    ['Arc', character.arc],
    ['Appearance', character.appearance],
    ['Personality', character.personality],
    ['POV / voice', character.povNotes],
    ['Aliases', character.aliases],
  ].flatMap(([label, text]) => (text ? `${label}: ${text}` : []));
  // The empty strings become blank lines between the sections. Without notes, one line allows
  // inferring from name and role, so that "Notes:" isn't left empty.
  return [
    'You are helping an author flesh out a character profile from story-bible notes.',
    '',
    'Rules:',
    '- Treat only this selected character profile as context. Do not connect it to any character, location, event, or book fact not supplied below.',
    '- Write a cohesive character sketch in 2-4 short paragraphs.',
    '- Synthesize the bullets below; do not invent major facts that contradict them.',
    '- Focus on motivation, voice, and what makes them memorable on the page.',
    '- Output only the sketch prose. No headings, labels, or markdown.',
    '',
    `Character: ${character.name}`,
    `Role: ${character.role}`,
    '',
    'Notes:',
    ...(notes.length > 0 ? notes : ['No notes yet — infer a plausible sketch from the name and role only.']),
    '',
    'Character sketch:',
  ].join('\n');
}
