/*
 * Checks whether a model server answers and offers the wanted model. Each client supplies
 * `listModels`, which fetches its list and passes it through `modelNames`; `testConnection` turns
 * the names, or the error, into a result and a sentence to show.
 */
import type { AIConnectionTestResult } from '../../shared/records';
import type { Service } from './http';

export type ConnectionTest = Omit<AIConnectionTestResult, 'provider'>;

/** The sorted names of the models in a server's list. */
export const modelNames = (list: unknown, nameOf: (entry: Record<string, unknown>) => unknown): string[] =>
  (Array.isArray(list) ? list : [])
    .flatMap((entry) => {
      // Becomes false for null and plain values, so `nameOf` can read properties without failing.
      const name = typeof entry === 'object' && entry !== null && nameOf(entry);
      return typeof name === 'string' && name ? [name] : [];
    })
    .sort(new Intl.Collator().compare);

/** Succeeds if the server lists the model, or any model if `model` is blank. */
export async function testConnection(
  service: Service,
  model: string,
  listModels: () => Promise<string[]>,
): Promise<ConnectionTest> {
  try {
    const models = await listModels();
    const isThere = model.trim() === '' || models.includes(model.trim());
    const message =
      models.length === 0
        ? `${service} responded, but no ${service === 'Ollama' ? 'local ' : ''}models were returned.`
        : isThere
          ? `${service} connection is working.`
          : `${service} is reachable, but "${model}" was not found.`;
    // An empty list fails even for a blank model, for which `isThere` is true.
    return { ok: models.length > 0 && isThere, models, message };
  } catch (error) {
    return { ok: false, models: [], message: (error as Error).message };
  }
}
