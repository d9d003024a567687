import '../ui/theme/index.css';
import { createRoot } from 'react-dom/client';
import { getStoredLocale, LocaleProvider, loadLocale } from '../i18n';
import { isThemeModeSelectable } from '../journey/themes/unlocks';
import { Questions } from '../session/questions';
import { ignoreStrayDoubleClicks, restoreFocusWhenEnabled } from '../ui';
import { ThemeProvider } from '../ui/theme/ThemeProvider';
import { ToastProvider } from '../ui/toasts';
import { App } from './App';
import { recoverLostFocus } from './frame/lostFocus';
import { preloadViews } from './pages/fetchedPages';

/** In development, the page may run in a plain browser, without a host: then it gets a mock in memory. */
async function connectHost() {
  if (import.meta.env.DEV && !window.lorewick) {
    const { createStandIn } = await import('../standIn/standIn');
    Object.assign(window, { lorewick: createStandIn() });
  }
}

const root = document.getElementById('root');
if (!root) throw new Error('The page has no element with the id "root".');
const mounted = createRoot(root);
// If the texts of another language can't be loaded, the interface stays English.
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
restoreFocusWhenEnabled();
recoverLostFocus();
ignoreStrayDoubleClicks();
void preloadViews();
