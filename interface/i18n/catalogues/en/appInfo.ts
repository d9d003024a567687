import { APP_AUTHOR_BYLINE } from '../../../../shared/identity';

export const enAppInfo = {
  backupErrors: {
    PREPARATION:
      'The app could not finish the required save-and-safety checks. Save any open edits and try again. If Recovery appears, follow its instructions.',
    DESTINATION:
      'Choose another folder. A backup cannot replace itself, contain its own export, or overwrite your working files.',
    COLLISION:
      'A backup with this name already exists there. Choose another folder; the existing copy has not been changed.',
    RECOVERY:
      'The restore did not finish safely. Your safety copy has been kept. Reopen The Lorewick to continue through Recovery.',
    FULL: 'The disk is full or write-protected. Make room on it and try again; your writing has not been changed.',
    CREATE:
      'The backup could not be safely created. Save any open edits and try again. Your writing has not been replaced.',
    RESTORE:
      'Restore could not be completed. Your original files and any recovery copies have been kept. Try another workspace backup; if Recovery appears, follow its instructions.',
    PORTABLE:
      'This is a portable copy, not a workspace backup. Your current workspace is unchanged. Use Import portable copy below to create a separate workspace.',
    INVALID:
      'This is not a valid workspace backup, or required files are missing or damaged. Your current workspace is unchanged. Choose another workspace backup.',
    IMPORT:
      'The workspace backup could not be added. Your current workspace is unchanged. Check file access and free disk space, or choose another backup.',
    EXPORT: 'The backup could not be safely exported. Its original copy has been kept.',
  },
  settingsDescription: 'Preferences for your workspace, writing, AI, data protection and privacy.',
  importContent: 'Import content',
  existingWorkspace: 'Open an existing workspace',
  existingWorkspaceDescription:
    'Use this only for an existing The Lorewick workspace folder. It opens that workspace in place; it does not restore a backup or import a portable copy.',
  openWorkspaceFolder: 'Choose workspace folder',
  openWorkspaceFailed:
    'This workspace could not be opened. Your files have been kept. Reopen The Lorewick if Recovery is needed.',
  copyBackup: 'Copy to folder',
  railDescriptions: {
    assistant: 'AI writing assistant and Story Memory',
    analysis: 'Writing analysis and review tools',
    preview: 'Book preview',
    comments: 'Chapter comments',
    notes: 'Quick access to notes',
  },
  hideApiKey: 'Hide API key',
  showApiKey: 'Show API key',
  backupData: 'Backups & Data',
  protectWriting: 'Backups',
  nativeBackup: 'Workspace Backup',
  nativeDescription:
    'Create a complete backup of this workspace so you can restore it later. Includes saved writing, workspace files, custom fields and Journey progress, not account details, API keys or global preferences. Restore replaces the current workspace after validation and confirmation. Older backups can only restore what they originally contained.',
  sameDriveBackup:
    'A backup on the same drive helps recover from accidental changes, but cannot protect your writing if that drive fails. Keep an exported copy on another drive. Backups are kept until you delete them.',
  importDescription:
    'Add Markdown (.md), plain text (.txt), Word (.docx) or PDF files as Library documents, without restoring or replacing a workspace.',
  workspaceDescription:
    'Create or switch writing workspaces here. Use Workspace Backup to protect a workspace, or Portable Export for a readable copy. Existing workspace folders can be opened below.',
  backupIntro:
    'Workspace Backup protects your workspace. Portable Export creates a readable copy for other apps or a separate workspace. Export Book creates reading or publishing files, not a workspace backup.',
  writingLayout: 'Writing layout',
  copyDiagnostics: 'Copy diagnostics',
  copied: 'Diagnostics copied',
  copyFailed: 'Could not copy diagnostics. Please try again.',
  diagnosticsHint:
    'Diagnostics hold your app version, platform, language and theme. Nothing you have written is included.',
  by: APP_AUTHOR_BYLINE,
  helpSearch: 'Search help…',
  noResults: 'No help matches your search.',
  backHelp: 'All help',
  gettingStarted: 'Getting started',
  backups: 'Backups & recovery',
  localAi: 'Local AI with Ollama',
  storyMemory: 'Story Memory & Book context',
  learnMore: 'Learn more',
  legal: 'Legal',
  localHint: 'Run supported models privately on your computer. Keep Ollama running while using Local AI.',
  cloudHint:
    'Requests go to your chosen cloud provider. Your provider controls its service and data handling.',
  ollamaHelp: 'Need help setting up Ollama?',
  notTested: 'Connection not tested',
  analyticsEnabled: 'Anonymous analytics are enabled.',
  analyticsDisabled: 'Anonymous analytics are disabled.',
  neverShared: 'What is never shared?',
  readingComfort: 'Reading comfort',
  navigation: 'Navigation',
  fontSample: 'The story begins with a quiet moment and an unexpected visitor.',
  support: 'Something not working?',
  supportBody:
    'Open the contact page to report a problem. You can copy safe diagnostics to include in your message.',
  bookFormatting: 'Book formatting',
  platform: 'Platform',
  themeCredit: 'Community theme Wendimoor — contributed by Wendimoor.',
  earlyAccess: 'Early Access',
};
