/*
 * Holds the state of the journey map and shares it through a context. Both filters start from
 * their remembered values and are written back by effects after each change; the selected node
 * lives only as long as the provider.
 */
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { type JourneyMap, JourneyMapContext } from './context';
import { rememberedPath, rememberedStatus } from './mapRules';

/** Provides the filters and the selection of the journey map, and stores the filters. */
export function JourneyMapProvider({ children }: { children: ReactNode }) {
  // `read` is passed and not called, so React runs it only for the initial state and not on every
  // render.
  const [pathFilter, setPathFilter] = useState(rememberedPath.read);
  const [statusFilter, setStatusFilter] = useState(rememberedStatus.read);
  const [selectedNodeId, setSelectedNodeId] = useState<string | null>(null);
  // Also runs after mounting, when it writes back the value just read. The arrow function returns
  // what `write` returns, so `write` must not return anything that React would take for a cleanup.
  useEffect(() => rememberedPath.write(pathFilter), [pathFilter]);
  useEffect(() => rememberedStatus.write(statusFilter), [statusFilter]);
  // Keeps the same object until a filter or the selection changes, so other renders don't reach
  // the map's consumers. The setters are stable and need not be dependencies.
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
