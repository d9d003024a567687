import type { RecordEditing, StoryRecord } from './recordEditing';

/** What a text field, a text area or a select needs to change one field of a form. */
export type BindField<Form> = (field: keyof Form) => {
  value: string;
  onChange(text: string): void;
  onBlur(): void;
};

export const bindFields =
  <Stored extends StoryRecord, Form extends object>(
    editing: RecordEditing<Stored, Form>,
    form: Form,
    onBlur: () => void,
  ): BindField<Form> =>
  (field) => ({
    value: String(form[field]),
    onChange: (text) => editing.update({ [field]: text } as Partial<Form>),
    onBlur,
  });
