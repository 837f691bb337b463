import type { ReactNode } from 'react';
import './gate.css';
import { uiTexts } from '../../texts/ui-texts';
import { AppMark } from '../../ui/app-mark';

const PRODUCT_NAME = uiTexts.welcome.title;

/** What the user sees instead of the application: one card in the middle of the window. */
export function GateScreenFrame({ title, children }: { title: string; children: ReactNode }) {
  // The first screen is titled with the name alone, which needn't stand there twice.
  const isTitleProduct = title === PRODUCT_NAME;
  const Product = isTitleProduct ? 'h1' : 'p';
  return (
    <main className="gate-screen">
      <div className="gate-screen__card">
        <Product className="gate-screen__product">
          <AppMark size={32} />
          {PRODUCT_NAME}
        </Product>
        {!isTitleProduct && <h1>{title}</h1>}
        {children}
      </div>
    </main>
  );
}
