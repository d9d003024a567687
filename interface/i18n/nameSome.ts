/** Lists at most `most` names, separated by commas. If there are more, the list ends with "…". */
export const nameSome = (names: readonly string[], most: number): string =>
  [...names.slice(0, most), ...(names.length > most ? ['…'] : [])].join(', ');
