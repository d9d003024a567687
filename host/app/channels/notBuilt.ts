import type { Handlers } from '../../../shared/bridge';
import type { Sender } from './sender';

type Built = Handlers<Sender>;

const refusal = (what: string): string => `${what} not built yet. Your library has been left as it is.`;

/** Handlers of an area that refuse, under the names given; `what` begins the sentence that the author reads. */
const later = <Area extends keyof Built, Name extends keyof Built[Area] & string>(
  _area: Area,
  what: string,
  ...names: Name[]
): Pick<Built[Area], Name> => {
  const refuse = async () => {
    throw new Error(refusal(what));
  };
  return Object.fromEntries(names.map((name) => [name, refuse])) as never;
};

/** What only lets go of something has nothing to do while there cannot be any, and promises never to fail. */
const nothingToForget = () => {};

/**
 * All that the interface may already ask for and that nothing answers yet. Whoever builds a channel writes its
 * handler in the area's file and takes the name from here: the compiler wants each name in exactly one place.
 */
export const notBuilt = {
  workspace: {
    ...later('workspace', 'Importing an Atticus backup is', 'importAtticusBackup'),
  },
  documents: {
    ...later(
      'documents',
      'Importing a manuscript is',
      'analyzeBookManuscript',
      'confirmBookManuscriptImport',
    ),
    cancelBookManuscriptImport: nothingToForget,
  },
} satisfies { [Area in keyof Built]?: Partial<Built[Area]> };
