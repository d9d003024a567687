export const enLegalContent = {
  privacy: {
    overview: {
      title: 'Title',
      p1: 'P1',
      p2: 'P2',
    },
    dataLocation: {
      title: 'Title',
      p1: 'P1',
      p2: 'P2',
      p3: 'P3',
      p4: 'P4',
    },
    network: {
      title: 'Title',
      p1: 'P1',
      p2: 'P2',
    },
    contact: {
      title: 'Title',
      p1: 'P1',
    },
  },
  terms: {
    licenseGrant: {
      title: 'Title',
      p1: 'P1',
    },
    yourContent: {
      title: 'Title',
      p1: 'P1',
      p2: 'P2',
    },
    updates: {
      title: 'Title',
      p1: 'P1',
      p2: 'P2',
    },
    restrictions: {
      title: 'Title',
      p1: 'P1',
      p2: 'P2',
    },
    disclaimer: {
      title: 'Title',
      p1: 'P1',
      p2: 'P2',
    },
    governing: {
      title: 'Title',
      p1: 'P1',
      p2: 'P2',
    },
  },
};
