/** The first names for a sentence that would grow too long with all of them. */
export const nameSome = (names: readonly string[], most: number): string =>
  [...names.slice(0, most), ...(names.length > most ? ['…'] : [])].join(', ');
