import { Component, type ReactNode } from 'react';
import './shell.css';
import { uiTexts } from '../texts/ui-texts';
import { Button } from '../ui/button';

/** From the first screen, or a screen that can't be drawn would come right back. */
function startAgain(): void {
  location.hash = '';
  location.reload();
}

/** Replaces an interface that can't be drawn by a way to load it again. */
export class CrashBoundary extends Component<{ children: ReactNode }, { hasCrashed: boolean }> {
  override state = { hasCrashed: false };

  static getDerivedStateFromError() {
    return { hasCrashed: true };
  }

  override render() {
    if (!this.state.hasCrashed) return this.props.children;
    return (
      <main className="crash">
        <h1>{uiTexts.errors.crashTitle}</h1>
        <p>{uiTexts.errors.crashBody}</p>
        <Button onClick={startAgain}>{uiTexts.errors.reload}</Button>
      </main>
    );
  }
}
