import { useEffect, useState } from 'react';
import { getLocalDateKey } from './dates';

/** Today's date, checked every 30 seconds: a timer for midnight fails after standby or a change of time zone. */
export function useToday(): string {
  const [today, setToday] = useState(() => getLocalDateKey());
  useEffect(() => {
    const timer = setInterval(() => setToday(getLocalDateKey()), 30_000);
    return () => clearInterval(timer);
  }, []);
  return today;
}
