import { useEffect, useState } from 'react';
import { getLocalDateKey } from './dates';

/** Today's date, also after midnight, a flight or a night's sleep of the machine. */
export function useToday(): string {
  const [today, setToday] = useState(() => getLocalDateKey());
  useEffect(() => {
    const timer = setInterval(() => setToday(getLocalDateKey()), 30_000);
    return () => clearInterval(timer);
  }, []);
  return today;
}
