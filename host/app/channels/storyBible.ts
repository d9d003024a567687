import type { Handlers } from '../../../shared/bridge';
import { forwards } from './forwards';
import type { Sender } from './sender';

type Area = Handlers<Sender>;

export const entityRichText: Area['entityRichText'] = forwards({ resolve: 'resolveEntityRichField' });

export const characters: Area['characters'] = forwards({
  list: 'getCharactersByProject',
  save: 'saveCharacter',
  delete: 'deleteCharacter',
});

export const locations: Area['locations'] = forwards({
  list: 'getLocationsByProject',
  save: 'saveLocation',
  move: 'moveLocation',
  delete: 'deleteLocation',
});

export const timeline: Area['timeline'] = forwards({
  list: 'getTimelineEventsByProject',
  save: 'saveTimelineEvent',
  delete: 'deleteTimelineEvent',
  reorder: 'reorderTimelineEvents',
});

export const secrets: Area['secrets'] = forwards({
  list: 'getSecretsByProject',
  save: 'saveSecret',
  delete: 'deleteSecret',
});

export const items: Area['items'] = forwards({
  list: 'listItems',
  listProject: 'getItemsByProject',
  get: 'getItem',
  save: 'saveItem',
  delete: 'deleteItem',
});

export const organizations: Area['organizations'] = forwards({
  list: 'getOrganizationsByProject',
  save: 'saveOrganization',
  delete: 'deleteOrganization',
});

export const authors: Area['authors'] = forwards({
  list: 'getAuthorsByProject',
  save: 'saveAuthor',
  delete: 'deleteAuthor',
  listDocumentAuthors: 'getDocumentAuthorIds',
  listAuthorDocuments: 'getAuthorDocumentIds',
  listLinks: 'getAuthorDocumentLinksByProject',
  setDocumentAuthors: 'setDocumentAuthors',
});

export const links: Area['links'] = forwards({
  characterTargets: 'getCharacterConnectionTargets',
  list: 'getLinksForEntity',
  listProject: 'getProjectLinks',
  create: 'createLink',
  update: 'updateLink',
  delete: 'deleteLink',
});
