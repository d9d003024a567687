/**
 * Defines the milestones of the author's journey and arranges them in chains, collections, tracks
 * and map regions. A milestone pairs a rule, usually a type with a minimum, with its XP and text
 * key. The groups refer to milestones by id, and one can be in several: 'streak-7' is in a chain,
 * a collection, a track and a region, so a renamed id must change in all of them. `labelParams`
 * only fill the text and can use another unit than the rule: 'session-100-hours' requires 6000
 * minutes and shows 100 hours. `as const` keeps ids and rule types as literal types.
 */
export default {
  milestones: [
    {
      id: 'lifetime-words-1',
      category: 'writing',
      rarity: 'common',
      xp: 20,
      rule: {
        type: 'lifetime_words',
        min: 1,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 1,
      },
    },
    {
      id: 'lifetime-words-100',
      category: 'writing',
      rarity: 'common',
      xp: 20,
      rule: {
        type: 'lifetime_words',
        min: 100,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 100,
      },
    },
    {
      id: 'lifetime-words-500',
      category: 'writing',
      rarity: 'common',
      xp: 20,
      rule: {
        type: 'lifetime_words',
        min: 500,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 500,
      },
    },
    {
      id: 'lifetime-words-1000',
      category: 'writing',
      rarity: 'common',
      xp: 30,
      rule: {
        type: 'lifetime_words',
        min: 1000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 1000,
      },
    },
    {
      id: 'lifetime-words-5000',
      category: 'writing',
      rarity: 'common',
      xp: 35,
      rule: {
        type: 'lifetime_words',
        min: 5000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 5000,
      },
    },
    {
      id: 'lifetime-words-10000',
      category: 'writing',
      rarity: 'common',
      xp: 35,
      rule: {
        type: 'lifetime_words',
        min: 10000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 10000,
      },
    },
    {
      id: 'lifetime-words-25000',
      category: 'writing',
      rarity: 'common',
      xp: 45,
      rule: {
        type: 'lifetime_words',
        min: 25000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 25000,
      },
    },
    {
      id: 'lifetime-words-50000',
      category: 'writing',
      rarity: 'rare',
      xp: 150,
      rule: {
        type: 'lifetime_words',
        min: 50000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 50000,
      },
    },
    {
      id: 'lifetime-words-100000',
      category: 'writing',
      rarity: 'rare',
      xp: 175,
      rule: {
        type: 'lifetime_words',
        min: 100000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 100000,
      },
    },
    {
      id: 'lifetime-words-250000',
      category: 'writing',
      rarity: 'epic',
      xp: 300,
      rule: {
        type: 'lifetime_words',
        min: 250000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 250000,
      },
    },
    {
      id: 'lifetime-words-500000',
      category: 'writing',
      rarity: 'epic',
      xp: 350,
      rule: {
        type: 'lifetime_words',
        min: 500000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 500000,
      },
    },
    {
      id: 'lifetime-words-1000000',
      category: 'writing',
      rarity: 'legendary',
      xp: 750,
      rule: {
        type: 'lifetime_words',
        min: 1000000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 1000000,
      },
    },
    {
      id: 'lifetime-words-2000000',
      category: 'writing',
      rarity: 'legendary',
      xp: 750,
      rule: {
        type: 'lifetime_words',
        min: 2000000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 2000000,
      },
    },
    {
      id: 'project-words-1000',
      category: 'writing',
      rarity: 'common',
      xp: 30,
      rule: {
        type: 'project_words',
        min: 1000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 1000,
      },
    },
    {
      id: 'project-words-5000',
      category: 'writing',
      rarity: 'common',
      xp: 35,
      rule: {
        type: 'project_words',
        min: 5000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 5000,
      },
    },
    {
      id: 'project-words-10000',
      category: 'writing',
      rarity: 'common',
      xp: 35,
      rule: {
        type: 'project_words',
        min: 10000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 10000,
      },
    },
    {
      id: 'project-words-25000',
      category: 'writing',
      rarity: 'common',
      xp: 45,
      rule: {
        type: 'project_words',
        min: 25000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 25000,
      },
    },
    {
      id: 'project-words-50000',
      category: 'writing',
      rarity: 'rare',
      xp: 150,
      rule: {
        type: 'project_words',
        min: 50000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 50000,
      },
    },
    {
      id: 'project-words-80000',
      category: 'writing',
      rarity: 'epic',
      xp: 275,
      rule: {
        type: 'project_words',
        min: 80000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 80000,
      },
    },
    {
      id: 'project-words-100000',
      category: 'writing',
      rarity: 'legendary',
      xp: 600,
      rule: {
        type: 'project_words',
        min: 100000,
      },
      labelKey: 'wordMilestone',
      labelParams: {
        words: 100000,
      },
    },
    {
      id: 'streak-3',
      category: 'consistency',
      rarity: 'common',
      xp: 30,
      rule: {
        type: 'current_streak',
        min: 3,
      },
      labelKey: 'streakCurrent',
      labelParams: {
        days: 3,
      },
    },
    {
      id: 'streak-7',
      category: 'consistency',
      rarity: 'common',
      xp: 50,
      rule: {
        type: 'longest_streak',
        min: 7,
      },
      labelKey: 'streakLongest',
      labelParams: {
        days: 7,
      },
    },
    {
      id: 'streak-14',
      category: 'consistency',
      rarity: 'rare',
      xp: 120,
      rule: {
        type: 'longest_streak',
        min: 14,
      },
      labelKey: 'streakLongest',
      labelParams: {
        days: 14,
      },
    },
    {
      id: 'streak-21',
      category: 'consistency',
      rarity: 'rare',
      xp: 160,
      rule: {
        type: 'longest_streak',
        min: 21,
      },
      labelKey: 'streakLongest',
      labelParams: {
        days: 21,
      },
    },
    {
      id: 'streak-30',
      category: 'consistency',
      rarity: 'epic',
      xp: 280,
      rule: {
        type: 'longest_streak',
        min: 30,
      },
      labelKey: 'streakLongest',
      labelParams: {
        days: 30,
      },
    },
    {
      id: 'streak-60',
      category: 'consistency',
      rarity: 'epic',
      xp: 450,
      rule: {
        type: 'longest_streak',
        min: 60,
      },
      labelKey: 'streakLongest',
      labelParams: {
        days: 60,
      },
    },
    {
      id: 'streak-100',
      category: 'consistency',
      rarity: 'legendary',
      xp: 700,
      rule: {
        type: 'longest_streak',
        min: 100,
      },
      labelKey: 'streakLongest',
      labelParams: {
        days: 100,
      },
    },
    {
      id: 'session-first',
      category: 'sessions',
      rarity: 'common',
      xp: 20,
      rule: {
        type: 'total_sessions',
        min: 1,
      },
      labelKey: 'firstSession',
    },
    {
      id: 'session-30-min',
      category: 'sessions',
      rarity: 'common',
      xp: 35,
      rule: {
        type: 'minutes_today',
        min: 30,
      },
      labelKey: 'sessionMinutes',
      labelParams: {
        minutes: 30,
      },
    },
    {
      id: 'session-60-min',
      category: 'sessions',
      rarity: 'common',
      xp: 50,
      rule: {
        type: 'minutes_today',
        min: 60,
      },
      labelKey: 'sessionMinutes',
      labelParams: {
        minutes: 60,
      },
    },
    {
      id: 'session-1000-words-today',
      category: 'sessions',
      rarity: 'common',
      xp: 60,
      rule: {
        type: 'words_today',
        min: 1000,
      },
      labelKey: 'wordsInDay',
      labelParams: {
        words: 1000,
      },
    },
    {
      id: 'session-2500-words-today',
      category: 'sessions',
      rarity: 'rare',
      xp: 90,
      rule: {
        type: 'words_today',
        min: 2500,
      },
      labelKey: 'wordsInDay',
      labelParams: {
        words: 2500,
      },
    },
    {
      id: 'session-5000-day',
      category: 'sessions',
      rarity: 'epic',
      xp: 300,
      rule: {
        type: 'max_day_words',
        min: 5000,
      },
      labelKey: 'bestDay',
      labelParams: {
        words: 5000,
      },
    },
    {
      id: 'sessions-50',
      category: 'sessions',
      rarity: 'rare',
      xp: 130,
      rule: {
        type: 'total_sessions',
        min: 50,
      },
      labelKey: 'totalSessions',
      labelParams: {
        count: 50,
      },
    },
    {
      id: 'sessions-100',
      category: 'sessions',
      rarity: 'epic',
      xp: 320,
      rule: {
        type: 'total_sessions',
        min: 100,
      },
      labelKey: 'totalSessions',
      labelParams: {
        count: 100,
      },
    },
    {
      id: 'session-100-hours',
      category: 'sessions',
      rarity: 'rare',
      xp: 140,
      rule: {
        type: 'total_writing_minutes',
        min: 6000,
      },
      labelKey: 'totalWritingHours',
      labelParams: {
        hours: 100,
      },
    },
    {
      id: 'session-500-hours',
      category: 'sessions',
      rarity: 'epic',
      xp: 380,
      rule: {
        type: 'total_writing_minutes',
        min: 30000,
      },
      labelKey: 'totalWritingHours',
      labelParams: {
        hours: 500,
      },
    },
    {
      id: 'session-1000-hours',
      category: 'sessions',
      rarity: 'legendary',
      xp: 650,
      rule: {
        type: 'total_writing_minutes',
        min: 60000,
      },
      labelKey: 'totalWritingHours',
      labelParams: {
        hours: 1000,
      },
    },
    {
      id: 'chapter-first',
      category: 'chapters',
      rarity: 'common',
      xp: 50,
      rule: {
        type: 'chapters_with_words',
        min: 1,
      },
      labelKey: 'firstChapter',
    },
    {
      id: 'chapters-5',
      category: 'chapters',
      rarity: 'common',
      xp: 75,
      rule: {
        type: 'chapters_with_words',
        min: 5,
      },
      labelKey: 'chapterCount',
      labelParams: {
        count: 5,
      },
    },
    {
      id: 'chapters-10',
      category: 'chapters',
      rarity: 'rare',
      xp: 130,
      rule: {
        type: 'chapters_with_words',
        min: 10,
      },
      labelKey: 'chapterCount',
      labelParams: {
        count: 10,
      },
    },
    {
      id: 'chapters-20',
      category: 'chapters',
      rarity: 'epic',
      xp: 240,
      rule: {
        type: 'chapters_with_words',
        min: 20,
      },
      labelKey: 'chapterCount',
      labelParams: {
        count: 20,
      },
    },
    {
      id: 'chapters-30',
      category: 'chapters',
      rarity: 'legendary',
      xp: 500,
      rule: {
        type: 'chapters_with_words',
        min: 30,
      },
      labelKey: 'chapterCount',
      labelParams: {
        count: 30,
      },
    },
    {
      id: 'chapter-completed-first',
      category: 'chapters',
      rarity: 'common',
      xp: 80,
      rule: {
        type: 'chapters_completed',
        min: 1,
      },
      labelKey: 'firstChapterCompleted',
    },
    {
      id: 'project-first',
      category: 'project',
      rarity: 'common',
      xp: 40,
      rule: {
        type: 'project_count',
        min: 1,
      },
      labelKey: 'firstProject',
    },
    {
      id: 'manuscript-first',
      category: 'project',
      rarity: 'common',
      xp: 50,
      rule: {
        type: 'manuscript_count',
        min: 1,
      },
      labelKey: 'firstManuscript',
    },
    {
      id: 'location-first',
      category: 'project',
      rarity: 'common',
      xp: 40,
      rule: {
        type: 'location_count',
        min: 1,
      },
      labelKey: 'firstLocation',
    },
    {
      id: 'hidden-night-owl',
      category: 'sessions',
      rarity: 'secret',
      xp: 100,
      rule: {
        type: 'hidden_night_owl',
      },
      labelKey: 'nightOwl',
      hidden: true,
      repeatable: true,
    },
    {
      id: 'hidden-early-bird',
      category: 'sessions',
      rarity: 'secret',
      xp: 100,
      rule: {
        type: 'hidden_early_bird',
      },
      labelKey: 'earlyBird',
      hidden: true,
      repeatable: true,
    },
    {
      id: 'hidden-comeback',
      category: 'consistency',
      rarity: 'secret',
      xp: 150,
      rule: {
        type: 'hidden_comeback',
      },
      labelKey: 'comeback',
      hidden: true,
    },
    {
      id: 'hidden-marathon',
      category: 'sessions',
      rarity: 'secret',
      xp: 150,
      rule: {
        type: 'minutes_today',
        min: 240,
      },
      labelKey: 'marathon',
      hidden: true,
      repeatable: true,
    },
    {
      id: 'hidden-prestige-whisper',
      category: 'writing',
      rarity: 'secret',
      xp: 200,
      rule: {
        type: 'lifetime_words',
        min: 500000,
      },
      labelKey: 'prestigeWhisper',
      hidden: true,
      requiresPrestige: 1,
    },
    {
      id: 'hidden-prestige-legend',
      category: 'writing',
      rarity: 'secret',
      xp: 400,
      rule: {
        type: 'manuscripts_finished',
        min: 2,
      },
      labelKey: 'prestigeLegend',
      hidden: true,
      requiresPrestige: 1,
    },
    {
      id: 'finisher-first-scene',
      category: 'finisher',
      rarity: 'common',
      xp: 60,
      rule: {
        type: 'scenes_completed',
        min: 1,
      },
      labelKey: 'firstSceneFinished',
    },
    {
      id: 'finisher-first-chapter',
      category: 'finisher',
      rarity: 'common',
      xp: 100,
      rule: {
        type: 'chapters_completed',
        min: 1,
      },
      labelKey: 'firstChapterFinished',
    },
    {
      id: 'finisher-first-act',
      category: 'finisher',
      rarity: 'rare',
      xp: 180,
      rule: {
        type: 'parts_completed',
        min: 1,
      },
      labelKey: 'firstActFinished',
    },
    {
      id: 'finisher-first-draft',
      category: 'finisher',
      rarity: 'epic',
      xp: 450,
      rule: {
        type: 'manuscript_words',
        min: 50000,
      },
      labelKey: 'firstDraftFinished',
    },
    {
      id: 'finisher-first-revision',
      category: 'finisher',
      rarity: 'rare',
      xp: 200,
      rule: {
        type: 'chapters_revised',
        min: 5,
      },
      labelKey: 'firstRevisionFinished',
    },
    {
      id: 'finisher-manuscript-done',
      category: 'finisher',
      rarity: 'legendary',
      xp: 700,
      rule: {
        type: 'manuscripts_finished',
        min: 1,
      },
      labelKey: 'manuscriptFinished',
    },
  ],
  chains: [
    {
      id: 'campaign-core',
      labelKey: 'campaignCore',
      milestoneIds: [
        'session-first',
        'streak-3',
        'streak-7',
        'chapter-first',
        'chapter-completed-first',
        'project-words-5000',
        'location-first',
      ],
    },
    {
      id: 'finisher-path',
      labelKey: 'finisherPath',
      milestoneIds: [
        'finisher-first-scene',
        'finisher-first-chapter',
        'finisher-first-act',
        'finisher-first-draft',
        'finisher-first-revision',
        'finisher-manuscript-done',
      ],
    },
  ],
  collections: [
    {
      id: 'consistency-collection',
      category: 'consistency',
      labelKey: 'consistencyCollection',
      rewardBadgeKey: 'goldenFlame',
      rewardXp: 250,
      milestoneIds: [
        'streak-3',
        'streak-7',
        'streak-14',
        'streak-21',
        'streak-30',
        'streak-60',
        'streak-100',
      ],
    },
    {
      id: 'writing-volume-collection',
      category: 'writing',
      labelKey: 'writingVolumeCollection',
      rewardBadgeKey: 'silverQuill',
      rewardXp: 300,
      milestoneIds: [
        'lifetime-words-1',
        'lifetime-words-100',
        'lifetime-words-500',
        'lifetime-words-1000',
        'lifetime-words-5000',
        'lifetime-words-10000',
        'lifetime-words-25000',
      ],
    },
    {
      id: 'sessions-collection',
      category: 'sessions',
      labelKey: 'sessionsCollection',
      rewardBadgeKey: 'hourglassBadge',
      rewardXp: 200,
      milestoneIds: [
        'session-first',
        'session-30-min',
        'session-60-min',
        'session-1000-words-today',
        'sessions-50',
        'session-100-hours',
      ],
    },
    {
      id: 'chapters-collection',
      category: 'chapters',
      labelKey: 'chaptersCollection',
      rewardBadgeKey: 'bookboundBadge',
      rewardXp: 220,
      milestoneIds: ['chapter-first', 'chapters-5', 'chapters-10', 'chapters-20', 'chapter-completed-first'],
    },
  ],
  tracks: [
    {
      id: 'writing-apprentice',
      labelKey: 'writingApprentice',
      milestoneIds: [
        'lifetime-words-1000',
        'lifetime-words-5000',
        'lifetime-words-10000',
        'lifetime-words-25000',
        'lifetime-words-50000',
        'lifetime-words-100000',
        'lifetime-words-250000',
        'lifetime-words-500000',
        'lifetime-words-1000000',
        'lifetime-words-2000000',
      ],
    },
    {
      id: 'consistency-flame',
      labelKey: 'consistencyFlame',
      milestoneIds: [
        'streak-3',
        'streak-7',
        'streak-14',
        'streak-21',
        'streak-30',
        'streak-60',
        'streak-100',
      ],
    },
  ],
  regions: [
    {
      id: 'foundations',
      labelKey: 'foundations',
      subtitleKey: 'foundationsSub',
      unlocksKey: 'foundationsUnlocks',
      tone: 'gold',
      emoji: '🌱',
      nodes: [
        {
          milestoneId: 'lifetime-words-1',
          column: 'center',
        },
        {
          milestoneId: 'session-first',
          column: 'center',
        },
        {
          milestoneId: 'streak-3',
          column: 'left',
        },
        {
          milestoneId: 'streak-7',
          column: 'right',
        },
        {
          milestoneId: 'chapter-first',
          column: 'center',
        },
        {
          milestoneId: 'chapter-completed-first',
          column: 'center',
        },
        {
          milestoneId: 'lifetime-words-1000',
          column: 'left',
        },
        {
          milestoneId: 'lifetime-words-5000',
          column: 'right',
        },
      ],
    },
    {
      id: 'yourWorld',
      labelKey: 'yourWorld',
      subtitleKey: 'yourWorldSub',
      unlocksKey: 'yourWorldUnlocks',
      tone: 'blue',
      emoji: '🏘️',
      nodes: [
        {
          milestoneId: 'project-first',
          column: 'center',
        },
        {
          milestoneId: 'manuscript-first',
          column: 'left',
        },
        {
          milestoneId: 'project-words-1000',
          column: 'left',
        },
        {
          milestoneId: 'project-words-5000',
          column: 'center',
        },
        {
          milestoneId: 'project-words-10000',
          column: 'right',
        },
        {
          milestoneId: 'project-words-50000',
          column: 'center',
        },
        {
          milestoneId: 'location-first',
          column: 'center',
        },
      ],
    },
    {
      id: 'deepenStory',
      labelKey: 'deepenStory',
      subtitleKey: 'deepenStorySub',
      unlocksKey: 'deepenStoryUnlocks',
      tone: 'purple',
      emoji: '⛰️',
      nodes: [
        {
          milestoneId: 'chapters-5',
          column: 'left',
        },
        {
          milestoneId: 'chapters-10',
          column: 'right',
        },
        {
          milestoneId: 'finisher-first-scene',
          column: 'left',
        },
        {
          milestoneId: 'finisher-first-chapter',
          column: 'center',
        },
        {
          milestoneId: 'finisher-first-act',
          column: 'right',
        },
        {
          milestoneId: 'finisher-first-draft',
          column: 'center',
        },
      ],
    },
    {
      id: 'advancedTools',
      labelKey: 'advancedTools',
      subtitleKey: 'advancedToolsSub',
      unlocksKey: 'advancedToolsUnlocks',
      tone: 'pink',
      emoji: '⚡',
      nodes: [
        {
          milestoneId: 'session-30-min',
          column: 'left',
        },
        {
          milestoneId: 'session-60-min',
          column: 'right',
        },
        {
          milestoneId: 'session-1000-words-today',
          column: 'center',
        },
        {
          milestoneId: 'sessions-50',
          column: 'left',
        },
        {
          milestoneId: 'sessions-100',
          column: 'right',
        },
        {
          milestoneId: 'session-100-hours',
          column: 'center',
        },
        {
          milestoneId: 'hidden-night-owl',
          column: 'left',
        },
        {
          milestoneId: 'hidden-marathon',
          column: 'right',
        },
      ],
    },
    {
      id: 'mastery',
      labelKey: 'mastery',
      subtitleKey: 'masterySub',
      unlocksKey: 'masteryUnlocks',
      tone: 'amber',
      emoji: '🏛️',
      nodes: [
        {
          milestoneId: 'streak-30',
          column: 'left',
        },
        {
          milestoneId: 'streak-100',
          column: 'right',
        },
        {
          milestoneId: 'lifetime-words-100000',
          column: 'left',
        },
        {
          milestoneId: 'lifetime-words-500000',
          column: 'center',
        },
        {
          milestoneId: 'lifetime-words-1000000',
          column: 'right',
        },
        {
          milestoneId: 'finisher-first-revision',
          column: 'left',
        },
        {
          milestoneId: 'finisher-manuscript-done',
          column: 'right',
        },
        {
          milestoneId: 'hidden-prestige-legend',
          column: 'center',
        },
      ],
    },
  ],
} as const;
