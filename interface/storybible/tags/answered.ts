import type { TagApiResult } from '../../../shared/records';

/** For those to whom every refusal is a failure. */
export function answered<Value>(answer: TagApiResult<Value>): Value {
  if (!answer.ok) throw new Error(answer.error);
  return answer.value;
}
