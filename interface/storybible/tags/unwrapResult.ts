import type { TagApiResult } from '../../../shared/records';

/** Returns the value of a successful result, and throws if the host has refused the request. */
export function unwrapResult<Value>(answer: TagApiResult<Value>): Value {
  if (!answer.ok) throw new Error(answer.error);
  return answer.value;
}
