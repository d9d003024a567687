import { Mark, mergeAttributes } from '@tiptap/core';
import { Plugin, PluginKey, TextSelection } from '@tiptap/pm/state';
import type { DocumentType, LinkEntityType } from '../../../shared/records';
import {
  type EntityRichMention,
  entityRichMentionAttributes,
  readEntityRichMention,
  readReferenceMention,
} from '../../../shared/text/mentions';
import type { TextRange } from '../document/rewrite';

export interface MentionedEntity {
  entityType: LinkEntityType;
  entityId: string;
  label: string;
  documentType?: DocumentType | null;
  /** Only set in an entry of the reference library. */
  projectId?: string;
  manuscriptId?: string;
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    entityMention: {
      /**
       * Replaces the selection, or the `typed` range, with a mention, and adds a space unless a space or punctuation
       * follows. If the caret is elsewhere by now, it stays there.
       */
      insertEntityMention: (entity: MentionedEntity, typed?: TextRange) => ReturnType;
    };
  }
}

/** A mark's attribute that is parsed from an attribute of its span. `renderHTML` writes all attributes itself. */
const readFrom = (name: string, fallback: string | null = null) => ({
  default: fallback,
  rendered: false,
  parseHTML: (element: HTMLElement) => element.getAttribute(name),
});

const attributesOf = (element: HTMLElement): Record<string, string> =>
  Object.fromEntries([...element.attributes].map(({ name, value }) => [name, value]));

const readsAs = (read: (attributes: Record<string, string>) => unknown) => (element: HTMLElement) =>
  read(attributesOf(element)) ? null : false;

/** Other readers of stored documents, such as the portable folder, find a mention by its data attributes. */
function storedAttributes({ entityType, entityId, label, documentType }: Record<string, unknown>) {
  const isTypedDocument = entityType === 'document' && documentType;
  return {
    entitytype: entityType,
    entityid: entityId,
    label,
    documenttype: documentType || null,
    'data-entity-mention': 'true',
    'data-entity-type': entityType,
    'data-entity-id': entityId,
    'data-label': label,
    role: 'button',
    tabindex: '0',
    'data-document-type': documentType || null,
    class: `entity-mention entity-mention--${entityType}${
      isTypedDocument ? ` entity-mention--document-${documentType}` : ''
    }`,
  };
}

/** The position of the caret after a new mention; null as soon as the text or the selection has changed. */
const afterMention = new PluginKey<number | null>('afterMention');

/** Punctuation that follows a name without a space. */
const CLOSING_MARK = /^[.,;:!?…·)\]}'"’”»]/;

/** Corrects the space after a new mention as the author types on: none is doubled or missing, none precedes a comma. */
const spaceAfterMention = () =>
  new Plugin<number | null>({
    key: afterMention,
    state: {
      init: () => null,
      apply: (tr, caret) => tr.getMeta(afterMention) ?? (tr.docChanged || tr.selectionSet ? null : caret),
    },
    props: {
      handleTextInput({ state, dispatch }, from, to, text) {
        if (from !== to || from !== afterMention.getState(state)) return false;
        const isSpaced = state.doc.textBetween(from - 1, from) === ' ';
        if (text === ' ') {
          if (isSpaced) dispatch(state.tr.setSelection(state.selection));
          return isSpaced;
        }
        if (CLOSING_MARK.test(text) !== isSpaced) return false;
        const { tr } = state;
        dispatch((isSpaced ? tr.insertText(text, from - 1, to) : tr.insertText(` ${text}`)).scrollIntoView());
        return true;
      },
    },
  });

export const EntityMentionMark = Mark.create({
  name: 'entityMention',
  inclusive: false,
  addAttributes: () => ({
    entityType: readFrom('data-entity-type', 'character'),
    entityId: readFrom('data-entity-id'),
    label: readFrom('data-label'),
    documentType: readFrom('data-document-type'),
  }),
  parseHTML: () => [{ tag: 'span[data-entity-mention]' }],
  renderHTML: ({ mark }) => ['span', storedAttributes(mark.attrs), 0],
  addCommands() {
    return {
      insertEntityMention:
        (entity, typed) =>
        ({ tr, state, dispatch }) => {
          const { from, to } = typed ?? tr.selection;
          const $from = tr.doc.resolve(from);
          const { type } = state.schema.mark(this.name);
          if (entity.label === '' || !$from.parent.type.allowsMarkType(type)) return false;
          if (!dispatch) return true;
          // A name in an italic passage is italic, and so is what follows it.
          const around = from === to ? (tr.storedMarks ?? $from.marks()) : (tr.doc.nodeAt(from)?.marks ?? []);
          const marks = type.removeFromSet(around);
          const label = state.schema.text(entity.label, type.create({ ...entity }).addToSet(marks));
          const isElsewhere = tr.selection.to < from || tr.selection.from > to;
          const behind = tr.doc.textBetween(to, tr.doc.resolve(to).end());
          const goesOn = /^\s/.test(behind) || CLOSING_MARK.test(behind);
          tr.replaceWith(from, to, goesOn ? label : [label, state.schema.text(' ', marks)]);
          if (isElsewhere) return true;
          tr.setSelection(TextSelection.create(tr.doc, from + label.nodeSize + (goesOn ? 0 : 1)));
          tr.setMeta(afterMention, tr.selection.from);
          return true;
        },
    };
  },
  addProseMirrorPlugins: () => [spaceAfterMention()],
});

/** Mentions in the reference library also store their project and book, because entries are read outside both. */
export const ReferenceEntityMentionMark = EntityMentionMark.extend({
  addAttributes() {
    return {
      ...this.parent?.(),
      projectId: readFrom('data-project-id'),
      manuscriptId: readFrom('data-manuscript-id'),
      referenceMention: { default: true, rendered: false },
    };
  },
  parseHTML: () => [{ tag: 'span[data-reference-mention="true"]', getAttrs: readsAs(readReferenceMention) }],
  renderHTML: ({ mark }) => [
    'span',
    mergeAttributes(storedAttributes(mark.attrs), {
      'data-project-id': mark.attrs.projectId,
      'data-manuscript-id': mark.attrs.manuscriptId,
      'data-reference-mention': 'true',
    }),
    0,
  ],
});

/** Mentions in a formatted field of the story bible have only those attributes that the host accepts there. */
export const EntityRichMentionMark = EntityMentionMark.extend({
  addAttributes() {
    return { ...this.parent?.(), projectId: readFrom('data-project-id') };
  },
  parseHTML: () => [{ tag: 'span[data-entity-mention]', getAttrs: readsAs(readEntityRichMention) }],
  renderHTML: ({ mark }) => [
    'span',
    {
      ...entityRichMentionAttributes(mark.attrs as EntityRichMention),
      class: `entity-mention entity-mention--${mark.attrs.entityType}`,
    },
    0,
  ],
});
