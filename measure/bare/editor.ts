import { baseKeymap } from '@tiptap/pm/commands';
import { history } from '@tiptap/pm/history';
import { keymap } from '@tiptap/pm/keymap';
import { DOMParser as DocumentParser, Schema } from '@tiptap/pm/model';
import { EditorState } from '@tiptap/pm/state';
import { EditorView } from '@tiptap/pm/view';

const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: { group: 'block', content: 'text*', parseDOM: [{ tag: 'p' }], toDOM: () => ['p', 0] },
    image: {
      group: 'block',
      attrs: { src: {} },
      parseDOM: [{ tag: 'img', getAttrs: (image) => ({ src: image.getAttribute('src') }) }],
      toDOM: ({ attrs }) => ['img', attrs],
    },
    text: {},
  },
  marks: { em: { parseDOM: [{ tag: 'em' }], toDOM: () => ['em', 0] } },
});

/** Shows the page's text in an editor with ProseMirror alone, for comparison. */
const text = document.createElement('div');
text.append(...document.body.childNodes);
new EditorView(document.body, {
  state: EditorState.create({
    doc: DocumentParser.fromSchema(schema).parse(text),
    plugins: [history(), keymap(baseKeymap)],
  }),
});
