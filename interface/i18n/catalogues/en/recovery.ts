export const enRecovery = {
  safeReason:
    'The workspace could not be opened safely. Existing files have been kept. Choose an available workspace or a verified backup below.',
  restoreInterrupted:
    'A previous restore could not be completed safely. Recovery copies have been kept. Use an available workspace or verified backup below; do not delete the recovery files.',
  halfChanged:
    'Another program was cut off while it changed this workspace. Open and close the workspace’s database once with that program, then start {appName} again, or use a backup below.',
  folderGone:
    'The workspace “{name}” is not there: {path}. If it is on another drive, connect the drive: {appName} then opens it by itself. A folder that was moved or renamed may be listed below; otherwise put it back in its place.',
  arriving:
    'The file of “{name}” is not all here yet: {path}. If a program synchronises this folder, it is probably still bringing the rest. Wait until it has finished: {appName} then opens the workspace by itself. A backup would bring back an older version of your texts.',
  damaged:
    'The disk has damaged the file of “{name}”, and some of its texts cannot be read any more. Open it below with all the others, and you will read what is missing. Or restore the latest backup: it holds your texts as they were on its day.',
  damagedButBest:
    'The disk has damaged the file of “{name}”, and some of its texts cannot be read any more. All the others are as you left them: open the workspace, and you will read what is missing.',
  openBest: 'Open “{name}” as it is',
  tryAgain: 'Try again',
  notYet: 'The workspace is not there yet, or not whole.',
  wholeAgain: 'Your workspace is whole again and opens as it is. No backup was needed.',
  openFailed:
    'This workspace could not be opened safely. Its files have been kept. Choose another available workspace or backup.',
  emptyBlocked:
    'An empty workspace could not be started safely. Existing writing or recovery files may still be available. Open an existing workspace or backup instead.',
  workspacesFound: 'Workspaces found',
  readyToOpen: 'Ready to open',
  holdsNothing: 'Empty, ready to open',
  partlyThere: 'Not all here yet: opens with what has come so far',
  readableInPart: 'Damaged: opens with everything that can still be read',
  startEmpty: 'Start an empty workspace…',
  confirmEmpty: 'Confirm: start empty only if no recoverable workspace exists',
  title: '{appName} could not start',
  opensSlowly:
    'Your workspace takes long to open. When its disk fails, {appName} reads all that can still be read, and that may take a few minutes.',
  looking: 'Looking at your workspaces and backups…',
  waiting: 'Waiting for your workspace',
  description:
    'Your writing is still on this computer. Try restoring your latest backup, rolling back to the previous app version, or opening your backup folder.',
  backupSummary: '{count} backups found on this device.',
  ownBackups: '{count} backups',
  latestBackup: 'The latest backup is of “{name}”, made on {date}.',
  newerIsDamaged:
    'A newer one, made on {date}, is damaged. You can restore it later, with all that it still holds: see Backups in the settings.',
  damagedBackup:
    'No backup of “{name}” is whole any more. The best one, made on {date}, brings back everything that can still be read.',
  lostInBackup: 'Missing or damaged in it, as far as can be told: {titles}.',
  restoreDamagedBackup: 'Restore this backup',
  noBackupsFound: 'No backup files were found yet.',
  restoreLatestBackup: 'Restore latest backup',
  restoreSucceeded: 'Backup restored. Reloading your workspace…',
  replacedKept: 'Backup restored. The workspace that it replaced is kept among your backups: {path}',
  restoreFailed: 'Could not restore the latest backup.',
  rollbackApp: 'Roll back to previous version',
  rollbackVersion: 'Roll back to version {version}',
  rollbackStarted: 'Previous version opened. Follow the installer or app instructions to finish.',
  rollbackFailed: 'Could not roll back to the previous version.',
  openBackupsFolder: 'Open backups folder',
  openBackupsFailed: 'Could not open the backups folder.',
  changedElsewhere:
    'This workspace was also changed elsewhere, perhaps on another computer. Go on writing here; the other version is kept among your backups: {path}',
  textsLost:
    'The disk has damaged the file of this workspace. These texts are gone, or parts of them: {titles}. Another backup may still hold them: see Backups in the settings. The damaged file is kept among them: {path}',
  someTextsLost:
    'The disk has damaged the file of this workspace, and something that you wrote may be gone. Another backup may still hold it: see Backups in the settings. The damaged file is kept among them: {path}',
  moreLost: '{titles} and {count} more',
  perhapsMoreLost: '{titles}, and perhaps others',
  untitledLost: '{count} without a known title',
  listedLost: '{titles} (all known titles are listed among your backups, in {name})',
  passagesLost:
    'The disk has damaged the file of this workspace. A passage is missing in {titles}, where you now read […]. Another backup may still hold it: see Backups in the settings. The damaged file is kept among them: {path}',
  historyLost:
    'The disk has damaged the file of this workspace. All your texts are here, but something beside them is gone: settings, links, tags, entries of the media library, earlier versions or parts of the activity history. The damaged file is kept among your backups: {path}',
  filesLost:
    'The backup that you restored is damaged. These pictures or other files are missing in it, or have changed: {titles}. Another backup may still hold them: see Backups in the settings. The damaged one is kept among them: {path}',
  notWritable:
    'The disk with this workspace is full, write-protected or failing. What you write cannot be saved until it takes files again.',
  notInBackup:
    'These files could not be read and are missing in your new backup: {titles}. Everything else is in it. An older backup may still hold them.',
  forbidden:
    'The file of “{name}” may not be read: it probably belongs to another user of this computer. Once you may read it, {appName} opens it again: {path}. Or restore the latest backup: then the file is kept among your backups.',
  working: 'Working…',
};
