import { Component, type ReactNode } from 'react';
import { useTranslation } from '../../i18n';
import { Button, StatusCallout } from '../../ui';
import styles from '../../ui/pages.module.css';

/** An error boundary: if a page or a panel fails to render, the author can try again, or go to another one. */
export class PageBoundary extends Component<{ children: ReactNode }, { error: Error | null }> {
  state = { error: null as Error | null };

  static getDerivedStateFromError(error: unknown) {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }

  render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    return <Failure message={error.message} onRetry={() => this.setState({ error: null })} />;
  }
}

function Failure({ message, onRetry }: { message: string; onRetry(): void }) {
  const t = useTranslation();
  return (
    <div className={styles.content}>
      <StatusCallout variant="error">
        <p>{message}</p>
        <Button size="small" onClick={onRetry}>
          {t('nav.retryLoad')}
        </Button>
      </StatusCallout>
    </div>
  );
}
