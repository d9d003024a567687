import { useJourneyMap } from '../context';

/** The milestones as winding paths through five regions. */
export function JourneyMapPanel() {
  useJourneyMap();
  return <div />;
}
