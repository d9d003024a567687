export const enAbout = {
  desktopSummary: 'A private, local-first workspace for writing and worldbuilding.',
  website: 'Website',
  browserUpdate:
    'Continue in your browser to download the installer. Open it when the download finishes to update The Lorewick.',
  browserUpdateLinux:
    'Continue in your browser to download the new version. When the download finishes, allow the file to run as a program in its properties, and open it to update The Lorewick.',
  browserFailed: 'Could not open the download. Use the official download page below.',
  eyebrow: 'About',
  title: 'About The Lorewick',
  subtitle: 'For novelists, worldbuilders and everybody else with a long story to tell.',
  heroSummary:
    'Plan your world, keep your story knowledge in order and write your book, and stay in control of your work.',
  learnMoreLorewick: 'Learn More About The Lorewick',
  knowledgeBase: 'Knowledge Base',
  download: 'Download',
  officialWebsite: 'The Lorewick website',
  supportersTitle: 'Early supporters',
  supportersTotalLabel: 'Raised together',
  supportersIntro:
    'Heartfelt gratitude to everyone who donated for The Lorewick since the very beginning. This app would not exist without your encouragement.',
  versionTitle: 'Current version',
  releasedOn: 'Released {date}',
  fullChangelog: 'View all updates',
  noReleaseNotes: 'Release notes for this version are not bundled yet. See the full changelog online.',
  privacyOffline: '(available offline)',
  privacyReference: 'Public reference (once published)',
};
