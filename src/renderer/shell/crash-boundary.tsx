import { Component, type ReactNode } from 'react';
import './crash-boundary.css';
import { uiTexts } from '../texts/ui-texts';
import { Button } from '../ui/button';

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
        <Button onClick={() => location.reload()}>{uiTexts.errors.reload}</Button>
      </main>
    );
  }
}
