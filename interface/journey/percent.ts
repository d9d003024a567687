/** How much of a target is reached, in whole percent up to 100. */
export const percentOf = (current: number, target: number): number =>
  target > 0 ? Math.max(0, Math.min(100, Math.round((current / target) * 100))) : 0;
