/*
 * Ties the author's journey of one workspace to React. Documents and projects flow from the
 * properties into a `LiveJourney`; its store gives back the profile and the story bible counts,
 * from which the context value with rank, milestones and missions is computed. News from the
 * journey takes another way, through a callback that shows toasts. The inputs are handed over in a
 * layout effect, so they are current before the ordinary effects count or synchronize.
 */
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { DocumentRecord, ProjectRecord } from '../../shared/records';
import { useLocale } from '../i18n';
import { getDocumentsStructureFingerprint } from '../session/documentList';
import { useStore } from '../session/observable';
import { useToday } from '../session/today';
import { useToast } from '../ui/toasts';
import { type AuthorJourney, AuthorJourneyContext } from './context';
import { isFortuneClaimable } from './fortune';
import { WRITING_HISTORY_CHANGED_EVENT } from './history';
import { getAuthorRank } from './levels';
import { LiveJourney } from './liveJourney';
import { findNearUnlockHints, getAllMissions, getCurrentMissions } from './missions';
import { AUTHOR_JOURNEY_CHANGED_EVENT } from './profile';
import { registerJourney } from './registry';
import { getActiveDynamicTitleId } from './rewards';
import { buildMilestoneContext, evaluateAllMilestones } from './rules';
import {
  EMPTY_STORY_BIBLE_COUNTS,
  loadWorkspaceStoryBibleCounts,
  onStoryBibleCounted,
  projectIdsOf,
} from './storyBibleCounts';
import { type Notifier, showAchievement, showJourneyToasts } from './toasts';

interface Properties {
  /** The workspace's database file. Must not change: another workspace needs a new provider. */
  databasePath: string | null;
  documents: DocumentRecord[];
  projects: ProjectRecord[];
  children: ReactNode;
}

/** Provides the author's journey in the open workspace, and credits the words written there. */
export function AuthorJourneyProvider({ databasePath, documents, projects, children }: Properties) {
  const { t, dateLocale } = useLocale();
  const { showToast } = useToast();
  // The initializer runs only on mount, so a later path would reach the milestone context below
  // but not this object.
  const [journey] = useState(() => new LiveJourney(databasePath));
  const profile = useStore(journey.store, (state) => state.profile);
  const storyBible = useStore(journey.store, (state) => state.storyBible);
  // Makes the provider render again when the day changes; the value itself serves only as a
  // dependency of the memo below.
  const today = useToday();
  // Callbacks that outlive a render read this ref when they are called, so toasts use the current
  // language without a new registration.
  const notifier = useRef<Notifier>({ t, dateLocale, showToast });

  // Has no dependency list on purpose: it runs after each render. It also stands before the
  // registration below, so the journey has its inputs by the time it is registered.
  useLayoutEffect(() => {
    notifier.current = { t, dateLocale, showToast };
    journey.inputs = { documents, projects };
  });

  useLayoutEffect(() => {
    journey.onNews = (result) => showJourneyToasts(notifier.current, result);
    const leave = registerJourney(journey);
    const reload = () => journey.reload();
    const historyChanged = () => journey.historyChanged();
    window.addEventListener(AUTHOR_JOURNEY_CHANGED_EVENT, reload);
    window.addEventListener(WRITING_HISTORY_CHANGED_EVENT, historyChanged);
    // Undoes each step of the setup, so that a provider that has gone shows no more toasts and
    // reacts to no more window events.
    return () => {
      journey.onNews = null;
      leave();
      window.removeEventListener(AUTHOR_JOURNEY_CHANGED_EVENT, reload);
      window.removeEventListener(WRITING_HISTORY_CHANGED_EVENT, historyChanged);
    };
  }, [journey]);

  // A string, so that renaming a project doesn't make the effects below run again.
  const projectIds = projectIdsOf(projects);
  useEffect(() => {
    // Listens before the count is started, so that its result can't be missed.
    const stop = onStoryBibleCounted((counts, countedIds) => {
      // Equal counts in a new object would still change `storyBible`, and with it run the
      // synchronization and the memo again. The comparison of contents prevents that.
      const isNew = JSON.stringify(counts) !== JSON.stringify(journey.store.getState().storyBible);
      // A count that was started for another set of projects, for example before one was added, is
      // dropped.
      if (countedIds === projectIds && isNew) journey.store.setState({ storyBible: counts });
    });
    // Reads the projects from the journey's inputs rather than from the properties, so the effect
    // can depend on the ids alone.
    loadWorkspaceStoryBibleCounts(journey.inputs.projects).catch(() => {
      // If characters and locations can't be counted, the old counts stay until `ThemeUnlockProvider` counts again.
    });
    return stop;
  }, [journey, projectIds]);

  // The fingerprint is compared by value, so a new list with the same structure doesn't trigger
  // another synchronization.
  const structure = useMemo(() => getDocumentsStructureFingerprint(documents), [documents]);
  // Depends on `structure` instead of `documents`, which changes with every save: `creditSave` handles saves.
  useEffect(() => journey.synchronize(), [journey, structure, projectIds, storyBible]);

  // `today` is not used in the body but must stay a dependency: the context holds the current time
  // and today's words, which would otherwise still be yesterday's after midnight.
  const value = useMemo<AuthorJourney>(() => {
    const counts = storyBible ?? EMPTY_STORY_BIBLE_COUNTS;
    // One context serves the milestones, hints, missions and fortune, so they all judge by the
    // same moment and the same counts.
    const context = buildMilestoneContext(documents, projects, counts, databasePath);
    const milestones = evaluateAllMilestones(context, profile);
    return {
      profile,
      rank: getAuthorRank(profile.totalXp, profile.prestigeLevel),
      milestones,
      nearUnlock: findNearUnlockHints(context, profile),
      currentMissions: getCurrentMissions(milestones, context, profile),
      allMissions: getAllMissions(milestones, context, profile),
      dynamicTitleId: getActiveDynamicTitleId(profile),
      fortuneClaimable: isFortuneClaimable(profile.claimedFortuneDate, context.wordsToday, context.now),
      notifyDocumentWordsSaved: (documentId, wordCount) => journey.creditSave(documentId, wordCount),
      claimFortune: () => claimFortune(journey, notifier.current),
    };
  }, [journey, databasePath, documents, projects, storyBible, profile, today]);

  return <AuthorJourneyContext value={value}>{children}</AuthorJourneyContext>;
}

/**
 * Has three outcomes: an exception shows an error, null shows nothing, and a number, even 0,
 * announces the fortune.
 */
function claimFortune(journey: LiveJourney, notifier: Notifier): void {
  const { t, showToast } = notifier;
  let xp: number | null;
  try {
    xp = journey.claimFortune();
  } catch {
    showToast(t('common.couldNotSave'), 'error');
    return;
  }
  if (xp === null) return;
  // Read after the claim, so that the date is the one in the profile as the claim left it.
  const { claimedFortuneDate } = journey.store.getState().profile;
  // The daily fortune brings no XP if the cap on bonus XP is already reached.
  const message =
    xp > 0 ? t('authorJourney.fortune.claimedToast', { xp }) : t('authorJourney.fortune.claimed');
  showAchievement(notifier, message, 'fortune', claimedFortuneDate ?? '');
}
