/** As `list.push(...more)`, which fails for more than about 100,000: a call takes no more values. */
export function pushAll<Item>(list: Item[], more: Iterable<Item>): void {
  for (const item of more) list.push(item);
}
