import type { AppLocale } from './locales';

const en = {
  install: 'Install The Lorewick',
  installDetail: 'Add The Lorewick to your applications for easier launching and updates.',
  installButton: 'Install',
  skipInstall: 'Run without installing',
  update: 'Update The Lorewick',
  updateDetail: (version: string) => `Update your installed copy to v${version}.`,
  updateButton: 'Update',
  skipUpdate: 'Run without updating',
  success: 'The Lorewick is ready.',
  updated: 'The Lorewick has been updated.',
  successDetail: (version: string) => `Your application menu will now open v${version}.`,
  failed: 'The Lorewick could not be added to your applications.',
  failedDetail:
    'Your previous installation has been preserved. You can keep using this copy and try again later.',
  recoveryDetail:
    'The installation could not be completed safely. Keep using this copy and contact support before trying again.',
  add: 'Add to Applications',
  repair: 'Restore application shortcut',
  busy: 'Preparing…',
  ok: 'OK',
};

const el: typeof en = {
  install: 'Εγκατάσταση του The Lorewick',
  installDetail:
    'Προσθέστε το The Lorewick στις εφαρμογές σας, για να το ανοίγετε και να το ενημερώνετε πιο εύκολα.',
  installButton: 'Εγκατάσταση',
  skipInstall: 'Εκτέλεση χωρίς εγκατάσταση',
  update: 'Ενημέρωση του The Lorewick',
  updateDetail: (version) => `Ενημερώστε το εγκατεστημένο αντίγραφό σας στην έκδοση v${version}.`,
  updateButton: 'Ενημέρωση',
  skipUpdate: 'Εκτέλεση χωρίς ενημέρωση',
  success: 'Το The Lorewick είναι έτοιμο.',
  updated: 'Το The Lorewick ενημερώθηκε.',
  successDetail: (version) => `Το μενού εφαρμογών σας θα ανοίγει πλέον την έκδοση v${version}.`,
  failed: 'Δεν ήταν δυνατή η προσθήκη του The Lorewick στις εφαρμογές σας.',
  failedDetail:
    'Η προηγούμενη εγκατάστασή σας διατηρήθηκε. Μπορείτε να συνεχίσετε με αυτό το αντίγραφο και να δοκιμάσετε ξανά αργότερα.',
  recoveryDetail:
    'Η εγκατάσταση δεν ήταν δυνατό να ολοκληρωθεί με ασφάλεια. Συνεχίστε με αυτό το αντίγραφο και επικοινωνήστε με την υποστήριξη πριν δοκιμάσετε ξανά.',
  add: 'Προσθήκη στις εφαρμογές',
  repair: 'Επαναφορά συντόμευσης εφαρμογής',
  busy: 'Προετοιμασία…',
  ok: 'OK',
};

/** Texts about installing on Linux. They are shared: the host shows them in dialogs, the interface on a button. */
export const linuxInstallCopy: Record<AppLocale, typeof en> = { en, el };
