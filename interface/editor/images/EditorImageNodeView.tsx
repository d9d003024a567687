export const EditorImageNodeView = () => null;
