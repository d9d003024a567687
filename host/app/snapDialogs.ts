import { APP_NAME } from '../../shared/identity';
import { hostLocale } from '../shell/language';
import { appState } from './appState';

const texts = {
  en: {
    question: 'Already use The Lorewick?',
    explanation: 'Snap uses separate settings. Reconnect an existing library in place, or start a new one.',
    buttons: ['Reconnect Existing Library', 'Start Fresh', 'Cancel'],
    invalid: 'No accessible library was found in that folder.',
    hint: 'Choose the folder containing lorewick.db. Hidden AppImage/AUR profiles are not accessible to Snap.',
  },
  el: {
    question: 'Χρησιμοποιείτε ήδη το The Lorewick;',
    explanation:
      'Το Snap έχει ξεχωριστές ρυθμίσεις. Συνδέστε μια υπάρχουσα βιβλιοθήκη χωρίς αντιγραφή ή ξεκινήστε μια νέα.',
    buttons: ['Σύνδεση υπάρχουσας βιβλιοθήκης', 'Νέα αρχή', 'Ακύρωση'],
    invalid: 'Δεν βρέθηκε προσβάσιμη βιβλιοθήκη σε αυτόν τον φάκελο.',
    hint: 'Επιλέξτε τον φάκελο που περιέχει το lorewick.db. Τα κρυφά προφίλ AppImage/AUR δεν είναι προσβάσιμα από το Snap.',
  },
};

const text = () => texts[hostLocale()];

export async function askFirstRunAction(): Promise<'reconnect' | 'fresh' | 'cancel'> {
  const { question, explanation, buttons } = text();
  const answer = await appState.shell.messageBox({
    kind: 'question',
    title: APP_NAME,
    message: question,
    detail: explanation,
    buttons,
    defaultButton: 0,
    cancelButton: 2,
  });
  return (['reconnect', 'fresh'] as const)[answer] ?? 'cancel';
}

export function showInvalidLibrary(): Promise<number> {
  return appState.shell.messageBox({
    kind: 'warning',
    title: APP_NAME,
    message: text().invalid,
    detail: text().hint,
    buttons: ['OK'],
    defaultButton: 0,
    cancelButton: 0,
  });
}
