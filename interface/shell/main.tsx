import '../ui/theme/index.css';
import { createRoot } from 'react-dom/client';
import { getStoredLocale, LocaleProvider, loadLocale } from '../i18n';
import { isThemeModeSelectable } from '../journey/themes/unlocks';
import { Questions } from '../session/questions';
import { followPausedFocus, holdStrayPresses } from '../ui';
import { ThemeProvider } from '../ui/theme/ThemeProvider';
import { ToastProvider } from '../ui/toasts';
import { App } from './App';
import { followLostFocus } from './frame/lostFocus';
import { fetchViews } from './pages/fetchedPages';

/** Outside the application's own window there is no host: development then runs on one in memory. */
async function connectHost() {
  if (import.meta.env.DEV && !window.lorewick) {
    const { createStandIn } = await import('../standIn/standIn');
    Object.assign(window, { lorewick: createStandIn() });
  }
}

const root = document.getElementById('root');
if (!root) throw new Error('The page has no element with the id "root".');
const mounted = createRoot(root);
// Texts that can't be loaded stay English.
const texts = loadLocale(getStoredLocale()).catch((error) => console.error(error));
Promise.all([connectHost(), texts]).then(
  () =>
    mounted.render(
      <LocaleProvider>
        <ToastProvider>
          <Questions />
          <ThemeProvider isSelectable={isThemeModeSelectable}>
            <App />
          </ThemeProvider>
        </ToastProvider>
      </LocaleProvider>,
    ),
  (error) => console.error(error),
);
followPausedFocus();
followLostFocus();
holdStrayPresses();
void fetchViews();
