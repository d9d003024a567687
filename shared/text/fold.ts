/**
 * Normalizes a text for searching, so that accents and case don't matter. The Greek final sigma becomes a normal one,
 * because in capitals there is no difference.
 */
export const foldText = (text: string): string =>
  text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase().replaceAll('ς', 'σ');
