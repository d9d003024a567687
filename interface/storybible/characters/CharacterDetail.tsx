/*
 * Binds the page of one character to the screen's actions and to the draft editor. The connections
 * workspace is built here and handed to CharacterProfile as a ready element; it reports a summary
 * back into state, which the profile's header then shows. The open tab travels upward in the same
 * way, so that a jump to the graph can pass it on.
 */
import { useState } from 'react';
import type { LinkEntityType } from '../../../shared/records';
import { type CharacterConnectionSummary, CharacterConnectionsWorkspace } from '../links';
import { StoryBibleGraphJump } from '../StoryBibleGraphJump';
import { CharacterProfile, type ProfileTab } from './CharacterProfile';
import type { CharactersWorkspaceProperties } from './CharactersWorkspace';
import type { CharactersScreen } from './charactersScreen';
import type { CharacterDraftEditor } from './useCharacterWorkspaceDraft';

interface CharacterDetailProps
  extends Pick<
      CharactersWorkspaceProperties,
      'documents' | 'entityLinksEnabled' | 'onConnectionNavigate' | 'onOpenDocument' | 'onOpenGraph'
    >,
    Pick<
      Parameters<typeof CharacterConnectionsWorkspace>[0],
      'character' | 'links' | 'characters' | 'locations' | 'mediaAssets'
    > {
  screen: CharactersScreen;
  /**
   * Closing the page goes through its requestLeave, which is handed screen.close, so the editor
   * stands between the click and the closing.
   */
  editor: CharacterDraftEditor;
  initialTab: ProfileTab;
  bookLabel: string;
  pinned: boolean;
}

/** One character with its connections. Its `key` is the character's id, so that another one starts with fresh state. */
export function CharacterDetail({
  screen,
  links,
  characters,
  entityLinksEnabled,
  onConnectionNavigate,
  onOpenDocument,
  onOpenGraph,
  ...profile
}: CharacterDetailProps) {
  const { character, documents, locations, mediaAssets, editor, initialTab, bookLabel } = profile;
  // Follows the profile's own tab state through onTabChange. It does not steer the profile, which
  // keeps its own state from initialTab.
  const [tab, setTab] = useState(initialTab);
  // Undefined until the connections workspace first calls onSummary; until then the profile shows
  // its loading text.
  const [summary, setSummary] = useState<CharacterConnectionSummary>();
  const { id } = character;

  // Sends a followed link one of two ways. A note goes to onConnectionNavigate, as links to other
  // types do, together with the character it was followed from; other documents go to
  // onOpenDocument. A document id that is not in documents counts as no note and so is opened as a
  // document.
  const follow = (type: LinkEntityType, targetId: string) => {
    const isNote = documents.find((document) => document.id === targetId)?.type === 'note';
    if (type === 'document' && !isNote) onOpenDocument(targetId);
    else onConnectionNavigate(type, targetId, character);
  };
  return (
    <CharacterProfile
      {...profile}
      onTabChange={setTab}
      connectionSummary={summary}
      onBrowseFilter={screen.browseLike}
      onEdit={screen.edit}
      onTogglePin={() => screen.togglePin(id)}
      onExport={() => void screen.exportSheet(character, bookLabel)}
      onClose={() => editor.requestLeave(screen.close)}
      onDelete={() => screen.askDelete(id)}
      graphAction={
        <StoryBibleGraphJump
          entityType="character"
          entityId={id}
          iconSize={16}
          onOpenGraph={onOpenGraph && ((type, focusId) => onOpenGraph(type, focusId, tab))}
        />
      }
      connections={
        <CharacterConnectionsWorkspace
          {...{ character, links, characters, locations, documents, mediaAssets, entityLinksEnabled }}
          onNavigate={follow}
          onSummary={setSummary}
        />
      }
    />
  );
}
