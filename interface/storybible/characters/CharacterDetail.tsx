import { useState } from 'react';
import type { LinkEntityType } from '../../../shared/records';
import { type CharacterConnectionSummary, CharacterConnectionsWorkspace } from '../links';
import { StoryBibleGraphJump } from '../StoryBibleGraphJump';
import { CharacterProfile, type ProfileTab } from './CharacterProfile';
import type { CharactersWorkspaceProperties } from './CharactersWorkspace';

type Profile = Parameters<typeof CharacterProfile>[0];
type Connections = Parameters<typeof CharacterConnectionsWorkspace>[0];

interface CharacterDetailProps
  extends Required<
      Pick<
        Profile,
        | 'editor'
        | 'bookLabel'
        | 'pinned'
        | 'onBrowseFilter'
        | 'onDelete'
        | 'onEdit'
        | 'onTogglePin'
        | 'onExport'
        | 'onClose'
      >
    >,
    Pick<
      Connections,
      | 'character'
      | 'links'
      | 'characters'
      | 'locations'
      | 'documents'
      | 'mediaAssets'
      | 'entityLinksEnabled'
      | 'onLinksChanged'
    >,
    Pick<CharactersWorkspaceProperties, 'onOpenDocument'> {
  initialTab?: ProfileTab;
  onLinkNavigate(type: string, id: string): void;
  onOpenGraph?: CharactersWorkspaceProperties['onOpenGraph'];
}

/** One character with its connections. Made anew for another one. */
export function CharacterDetail({
  initialTab = 'profile',
  links,
  characters,
  entityLinksEnabled,
  onLinksChanged,
  onLinkNavigate,
  onOpenDocument,
  onOpenGraph,
  ...profile
}: CharacterDetailProps) {
  const { character, documents, locations, mediaAssets } = profile;
  const [tab, setTab] = useState(initialTab);
  const [summary, setSummary] = useState<CharacterConnectionSummary>();

  const follow = (type: LinkEntityType, id: string) => {
    const isNote = documents.find((document) => document.id === id)?.type === 'note';
    if (type === 'document' && !isNote) onOpenDocument(id);
    else onLinkNavigate(type, id);
  };
  return (
    <CharacterProfile
      {...profile}
      initialTab={initialTab}
      onTabChange={setTab}
      connectionSummary={summary}
      graphAction={
        <StoryBibleGraphJump
          entityType="character"
          entityId={character.id}
          iconSize={16}
          onOpenGraph={onOpenGraph && ((type, id) => onOpenGraph(type, id, tab))}
        />
      }
      connections={
        <CharacterConnectionsWorkspace
          {...{ character, links, characters, locations, documents, mediaAssets }}
          {...{ entityLinksEnabled, onLinksChanged }}
          onNavigate={follow}
          onSummary={setSummary}
        />
      }
    />
  );
}
