import {
  APP_COPYRIGHT,
  APP_DOWNLOAD_URL,
  APP_MAKER,
  APP_NAME,
  APP_WEBSITE_URL,
} from '../../../../shared/identity';

export const enLegalContent = {
  privacy: {
    overview: {
      title: 'Your writing is yours',
      p1: `Everything you write in ${APP_NAME} is kept on your own computer.`,
      p2: 'There is no cloud sync, and nothing is uploaded when you install or update the app.',
    },
    dataLocation: {
      title: 'Where your data lives',
      p1: `Each workspace is a folder on your computer. ${APP_NAME} keeps the workspaces it creates in its own application data folder.`,
      p2: "On a Mac, the app's own settings are in the Application Support folder of your Library.",
      p3: 'Backups are kept in the "backups" folder of their workspace until you delete them.',
      p4: 'Updates replace the app and never touch your workspace.',
    },
    network: {
      title: 'When the app goes online',
      p1: 'Writing, planning and exporting work without a connection. The network is used for updates, for services that you open or set up yourself, and for anonymous analytics only if you turn them on in Settings → Privacy.',
      p2: 'If you use an AI provider, its own terms decide what happens to the text you send.',
    },
    contact: {
      title: 'Questions about privacy',
      p1: `Write to ${APP_MAKER} through the website: ${APP_WEBSITE_URL}`,
    },
  },
  terms: {
    licenseGrant: {
      title: 'Your license',
      p1: `You may install ${APP_NAME} on your computers and use it for your own writing, private or professional.`,
    },
    yourContent: {
      title: 'Your content',
      p1: `Everything you write belongs to you. ${APP_NAME} claims no rights to it.`,
      p2: 'Your writing is kept on your own computer, so keeping backups is up to you. You can create them in Settings → Backups & Data.',
    },
    updates: {
      title: 'Updates',
      p1: `Updates may add features, fix faults or improve security. They come as installers from the website of ${APP_NAME}.`,
      p2: 'Installing an update keeps your workspace. The welcome steps are shown once for each workspace.',
    },
    restrictions: {
      title: 'What is not allowed',
      p1: `You may not reverse engineer ${APP_NAME}, except where the law allows it.`,
      p2: 'You may not use it to violate the rights of others or to spread harmful software.',
    },
    disclaimer: {
      title: 'No warranty',
      p1: `${APP_NAME} is provided as it is, without warranty of any kind.`,
      p2: 'As far as the law allows, its makers are not liable for indirect or consequential damage, including lost data. Please keep backups of your own.',
    },
    governing: {
      title: 'General provisions',
      p1: APP_COPYRIGHT,
      p2: `Downloads and product information: ${APP_DOWNLOAD_URL}`,
    },
  },
};
