/**
 * Holds the list of donors and turns donations into display text. The totals split the list by
 * currency, add each group up in whole cents and pass the sum to the same formatter that handles a
 * single amount, so both follow one rule for decimals. Currencies are never converted into each
 * other; their totals stand side by side, joined by a plus sign.
 */
type Currency = 'USD' | 'EUR';

interface Supporter {
  /**
   * Tells apart donors who share a name: two entries read "Hal B.", with the ids hal-b-1 and
   * hal-b-2.
   */
  id: string;
  name: string;
  /**
   * In main units of the currency, not in cents, so 55.02 is 55 dollars and 2 cents.
   */
  amount: number;
  /**
   * A currency added to the type must also be added to the list in formatSupporterTotals. The
   * compiler doesn't ask for it, and its donations would be left out of the totals.
   */
  currency: Currency;
  /** How the money was sent. */
  platform: string;
}

/** Placeholders for early donors, the largest donation first. A published build needs the real list. */
export const EARLY_SUPPORTERS: readonly Supporter[] = [
  { id: 'ottilie-w', name: 'Ottilie W.', amount: 120, currency: 'EUR', platform: 'transfer' },
  { id: 'hal-b-1', name: 'Hal B.', amount: 100, currency: 'USD', platform: 'website' },
  { id: 'marit-s', name: 'Marit S.', amount: 77.5, currency: 'USD', platform: 'website' },
  { id: 'ioanna-k', name: 'Ioanna K.', amount: 55.02, currency: 'USD', platform: 'transfer' },
  { id: 'desmond-a', name: 'Desmond A.', amount: 50, currency: 'USD', platform: 'website' },
  { id: 'tove-l', name: 'Tove L.', amount: 42.18, currency: 'USD', platform: 'website' },
  { id: 'quillandtide', name: 'quillandtide', amount: 33.7, currency: 'USD', platform: 'transfer' },
  { id: 'priya-n', name: 'Priya N.', amount: 30, currency: 'USD', platform: 'website' },
  { id: 'jonas-f', name: 'Jonas F.', amount: 27.45, currency: 'USD', platform: 'website' },
  { id: 'eleni-p', name: 'Eleni P.', amount: 25, currency: 'USD', platform: 'transfer' },
  { id: 'wren-c', name: 'Wren C.', amount: 23.33, currency: 'USD', platform: 'website' },
  { id: 'anselm-g', name: 'Anselm G.', amount: 22.1, currency: 'USD', platform: 'website' },
  { id: 'noor-h', name: 'Noor H.', amount: 20, currency: 'USD', platform: 'transfer' },
  { id: 'bridget-m', name: 'Bridget M.', amount: 17.4, currency: 'USD', platform: 'website' },
  { id: 'stavros-d', name: 'Stavros D.', amount: 17.4, currency: 'USD', platform: 'website' },
  { id: 'lucia-r', name: 'Lucia R.', amount: 15.85, currency: 'USD', platform: 'transfer' },
  { id: 'kit-v', name: 'Kit V.', amount: 15, currency: 'USD', platform: 'website' },
  { id: 'maren-t', name: 'Maren T.', amount: 13.26, currency: 'USD', platform: 'website' },
  { id: 'osric-j', name: 'Osric J.', amount: 12.5, currency: 'USD', platform: 'transfer' },
  { id: 'hana-y', name: 'Hana Y.', amount: 11.64, currency: 'USD', platform: 'website' },
  { id: 'theo-s', name: 'Theo S.', amount: 10.75, currency: 'USD', platform: 'website' },
  { id: 'agnes-e', name: 'Agnes E.', amount: 10, currency: 'USD', platform: 'transfer' },
  { id: 'paperlantern', name: 'paperlantern', amount: 9.32, currency: 'USD', platform: 'website' },
  { id: 'callum-d', name: 'Callum D.', amount: 8.9, currency: 'USD', platform: 'website' },
  { id: 'ingrid-o', name: 'Ingrid O.', amount: 8.15, currency: 'USD', platform: 'transfer' },
  { id: 'dimitra-v', name: 'Dimitra V.', amount: 7.77, currency: 'USD', platform: 'website' },
  { id: 'rafael-q', name: 'Rafael Q.', amount: 7.25, currency: 'USD', platform: 'website' },
  { id: 'maud-l', name: 'Maud L.', amount: 6.54, currency: 'USD', platform: 'transfer' },
  { id: 'sami-a', name: 'Sami A.', amount: 5.85, currency: 'USD', platform: 'website' },
  { id: 'greta-b', name: 'Greta B.', amount: 5, currency: 'USD', platform: 'website' },
  { id: 'hal-b-2', name: 'Hal B.', amount: 4.66, currency: 'USD', platform: 'transfer' },
  { id: 'yusuf-i', name: 'Yusuf I.', amount: 4.21, currency: 'USD', platform: 'website' },
  { id: 'nell-p', name: 'Nell P.', amount: 3.5, currency: 'USD', platform: 'website' },
  { id: 'corin-w', name: 'Corin W.', amount: 2.91, currency: 'USD', platform: 'transfer' },
  { id: 'zofia-k', name: 'Zofia K.', amount: 2.2, currency: 'USD', platform: 'website' },
  { id: 'emil-r', name: 'Emil R.', amount: 1, currency: 'USD', platform: 'website' },
];

/**
 * Whole amounts lose their decimals and others get exactly two: 100 gives "$100" and 17.4 gives
 * "$17.40". The en-US format applies whatever the interface language is.
 */
export function formatSupporterAmount(amount: number, currency: Currency = 'USD'): string {
  const digits = Number.isInteger(amount) ? 0 : 2;
  return new Intl.NumberFormat('en-US', {
    style: 'currency',
    currency,
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  }).format(amount);
}

/** The sum of all donations, for each currency. */
export const formatSupporterTotals = (supporters = EARLY_SUPPORTERS): string =>
  (['USD', 'EUR'] as const)
    .map((currency) => {
      // A currency without donations isn't skipped: the sum starts at 0, so an empty list gives
      // "$0 + €0".
      const donations = supporters.filter((supporter) => supporter.currency === currency);
      // In cents, to avoid rounding errors.
      const cents = donations.reduce((sum, { amount }) => sum + Math.round(amount * 100), 0);
      // Dividing whole cents gives an exact whole number when the total is whole, which the
      // formatter's integer check relies on: 12000 cents become 120 and "€120", while 12050 become
      // 120.5 and "€120.50".
      return formatSupporterAmount(cents / 100, currency);
    })
    .join(' + ');
