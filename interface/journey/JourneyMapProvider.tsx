import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { type JourneyMap, JourneyMapContext } from './context';
import { rememberedPath, rememberedStatus } from './mapRules';

/** Keeps what the journey map shows; the filters also for the next time. */
export function JourneyMapProvider({ children }: { children: ReactNode }) {
  const [pathFilter, setPathFilter] = useState(rememberedPath.read);
  const [statusFilter, setStatusFilter] = useState(rememberedStatus.read);
  const [selectedNodeId, setSelectedNodeId] = useState<string | null>(null);
  useEffect(() => rememberedPath.write(pathFilter), [pathFilter]);
  useEffect(() => rememberedStatus.write(statusFilter), [statusFilter]);
  const map = useMemo<JourneyMap>(
    () => ({
      ...{ pathFilter, setPathFilter },
      ...{ statusFilter, setStatusFilter },
      ...{ selectedNodeId, setSelectedNodeId },
    }),
    [pathFilter, statusFilter, selectedNodeId],
  );
  return <JourneyMapContext value={map}>{children}</JourneyMapContext>;
}
