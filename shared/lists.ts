/** Like `list.push(...more)`, which overflows the stack for more than about 100,000 items. */
export function pushAll<Item>(list: Item[], more: Iterable<Item>): void {
  for (const item of more) list.push(item);
}
