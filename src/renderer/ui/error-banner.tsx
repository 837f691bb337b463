import { messageOf } from '../client/app-error';
import './display.css';
import { uiTexts } from '../texts/ui-texts';
import { Button } from './button';

export function ErrorBanner({ error, onRetry }: { error: unknown; onRetry(): void }) {
  return (
    <div className="error-banner" role="alert">
      <p className="error-banner__text">{messageOf(error)}</p>
      <Button variant="secondary" onClick={() => onRetry()}>
        {uiTexts.common.retry}
      </Button>
    </div>
  );
}
