import type { ReactNode } from 'react';
import './gate-screen-frame.css';
import { uiTexts } from '../../texts/ui-texts';
import { AppMark } from '../../ui/app-mark';

/** What the user sees instead of the application: one card in the middle of the window. */
export function GateScreenFrame({ title, children }: { title: string; children: ReactNode }) {
  return (
    <main className="gate-screen">
      <div className="gate-screen__card">
        <p className="gate-screen__product">
          <AppMark size={32} />
          {uiTexts.welcome.title}
        </p>
        <h1>{title}</h1>
        {children}
      </div>
    </main>
  );
}
