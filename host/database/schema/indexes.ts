import { TAG_ENTITY_TABLES } from '../tags/rules';

/** The table and columns of each index. */
export const INDEXES: Record<string, string> = {
  idx_ai_memories_project_id: 'ai_memories(project_id)',
  idx_ai_memories_updated_at: 'ai_memories(updated_at)',
  idx_documents_project_id: 'documents(project_id)',
  idx_documents_parent_id: 'documents(parent_id)',
  idx_style_profiles_project_id: 'style_profiles(project_id)',
  idx_characters_project_id: 'characters(project_id)',
  idx_locations_project_id: 'locations(project_id)',
  idx_locations_manuscript_id: 'locations(manuscript_id)',
  idx_timeline_events_project_id: 'timeline_events(project_id)',
  idx_timeline_events_manuscript_id: 'timeline_events(manuscript_id)',
  idx_links_project_id: 'links(project_id)',
  idx_links_source: 'links(source_type, source_id)',
  idx_links_target: 'links(target_type, target_id)',
  idx_secrets_project_id: 'secrets(project_id)',
  idx_secrets_manuscript_id: 'secrets(manuscript_id)',
  idx_organizations_project_id: 'organizations(project_id)',
  idx_organizations_manuscript_id: 'organizations(manuscript_id)',
  idx_activity_events_project_id: 'activity_events(project_id)',
  idx_activity_events_created_at: 'activity_events(created_at)',
  idx_media_assets_project_id: 'media_assets(project_id)',
  idx_items_project_book: 'items(project_id, manuscript_id)',
  idx_ai_memories_manuscript_id: 'ai_memories(manuscript_id)',
  idx_authors_project_id: 'authors(project_id)',
  idx_characters_manuscript_id: 'characters(manuscript_id)',
  idx_document_revisions_document_id: 'document_revisions(document_id)',
  idx_document_comments_document_id: 'document_comments(document_id)',
  idx_document_comments_project_id: 'document_comments(project_id)',
  idx_references_created: 'reference_entries(created_at, id)',
  idx_references_updated: 'reference_entries(updated_at, id)',
  idx_references_type_updated: 'reference_entries(type, updated_at, id)',
  idx_references_favorite_updated: 'reference_entries(favorite, updated_at, id)',
  idx_references_title: 'reference_entries(display_sort, id)',
  idx_reference_books_book: 'reference_books(manuscript_id, reference_id)',
  idx_tag_assignments_entity: 'tag_assignments(entity_type, entity_id, tag_id)',
};

const afterDeleting = (table: string, dependent: string, condition: string): string =>
  `AFTER DELETE ON ${table} BEGIN DELETE FROM ${dependent} WHERE ${condition}; END`;

/** These triggers delete dependent rows. Foreign keys don't, because they are enforced only until the first save. */
export const TRIGGERS: Record<string, string> = {
  reference_book_deleted: afterDeleting('documents', 'reference_books', 'manuscript_id = OLD.id'),
  reference_entry_deleted: afterDeleting('reference_entries', 'reference_books', 'reference_id = OLD.id'),
  tags_deleted: afterDeleting('tags', 'tag_assignments', 'tag_id = OLD.id'),
  ...Object.fromEntries(
    Object.entries(TAG_ENTITY_TABLES).map(([kind, table]) => [
      `tags_${kind}_deleted`,
      afterDeleting(table, 'tag_assignments', `entity_type = '${kind}' AND entity_id = OLD.id`),
    ]),
  ),
};
