/**
 * A text as searches compare it: neither accents nor capitals count. A Greek word in capitals has no final sigma, so that
 * letter doesn't either.
 */
export const foldText = (text: string): string =>
  text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase().replaceAll('ς', 'σ');
