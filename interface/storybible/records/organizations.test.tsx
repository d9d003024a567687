// @vitest-environment jsdom
import type { Editor } from '@tiptap/core';
import { act } from 'react';
import { expect, test } from 'vitest';
import type {
  DocumentRecord,
  EntityRichRequest,
  OrganizationRecord,
  OrganizationSaveInput,
} from '../../../shared/records';
import { drawPage, enter, field } from '../../standIn/testPage';
import { OrganizationsTab } from './OrganizationsTab';

test('keeps a purpose written while the organization goes to another book, when its page is opened again', async () => {
  let stored = {
    ...{ id: 'guild', projectId: 'p', manuscriptId: null, name: 'Guild', customFields: {} },
    ...{ organizationType: '', purpose: '', leader: '', members: '', resources: '' },
  } as unknown as OrganizationRecord;
  let isOnDisk = () => {};
  // The first save hangs on this promise until the test calls `isOnDisk`; once it is resolved,
  // later saves pass without waiting.
  const slowDisk = new Promise<void>((resolve) => {
    isOnDisk = resolve;
  });
  let purpose = '';
  const organizations = {
    list: async () => [stored],
    save: async ({ richField, ...input }: OrganizationSaveInput) => {
      stored = { ...stored, ...input } as OrganizationRecord; // other requests see it before it is on the disk
      // A save without formatted text, such as one that only changes the book, leaves the purpose
      // as it was.
      purpose = richField?.html ?? purpose;
      await slowDisk;
      return { organization: stored, organizations: [stored] };
    },
  };
  const resolve = async ({ manuscriptId }: EntityRichRequest) => {
    // `save` changes `stored` before it answers, so once the organization is in "tide", a request
    // that still names null as its book is refused.
    if (manuscriptId !== stored.manuscriptId) throw new Error('The organization is in another book.');
    return { workspacePath: '/w', resolution: { status: 'rich-valid', inputFormat: 'html', value: purpose } };
  };
  Object.assign(window, { lorewick: { organizations, entityRichText: { resolve } } });
  const book = { id: 'tide', projectId: 'p', type: 'manuscript', title: 'Low Water' } as DocumentRecord;
  const tab = (
    <OrganizationsTab
      {...{ projectId: 'p', documents: [book], focusEntityId: null, entityLinksEnabled: false }}
      onEntityFocusHandled={() => {}}
      onLinkNavigate={async () => {}}
    />
  );

  await drawPage(tab);
  const scope = field('Book scope');
  await act(async () => scope.focus());
  await enter(scope, 'tide');
  // Leaving the field starts the save that hangs, so everything up to `isOnDisk` happens while the
  // move is sent but not confirmed.
  await act(async () => scope.blur());
  const surface = field('Purpose') as HTMLElement as HTMLElement & { editor: Editor };
  await act(async () => void surface.editor.commands.insertContent('To cross'));
  // Opens the page a second time with that save still pending. The purpose has not been confirmed
  // by the host, so it has to come from the unsaved form.
  await drawPage(tab);
  expect(field('Purpose').textContent).toBe('To cross');
  // The check after this one looks at what the host received, since text that is merely back on
  // the screen could still be lost.
  await act(async () => isOnDisk());
  expect(purpose).toBe('<p>To cross</p>');
});
