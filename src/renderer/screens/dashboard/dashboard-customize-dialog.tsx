/*
 * Lets the user hide cards and move them within their column. Each click is saved at once and
 * there is no confirm step, so the close button just closes. The checkbox and arrow handlers pass
 * a function to change, which builds the next choices from the latest ones and saves them through
 * update. The lists are drawn from the settings, so they show a change when those do.
 */
import { DASHBOARD_CARDS, type DashboardCard, type DashboardColumn, orderedCards } from '@qor/core/dashboard';
import type { Settings } from '@qor/core/settings';
import './dashboard.css';
import { toggled } from '@qor/core/item-lists';
import { useQuickChanges } from '../../client/use-quick-changes';
import { useSettings } from '../../client/use-settings';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Checkbox } from '../../ui/checkbox';
import { IconButton } from '../../ui/icon-button';
import { Modal } from '../../ui/modal';
import { dropRepeatedClick } from '../shared/drop-repeated-click';
import { moveCard } from './card-order';

const texts = uiTexts.dashboard.customize;
/**
 * Object.keys is typed as string[], hence the cast. The order of the keys is the order of the
 * sections.
 */
const COLUMNS = Object.keys(DASHBOARD_CARDS) as DashboardColumn[];

type CardChoices = Pick<Settings, 'dashboardHidden' | 'dashboardOrder'>;

/**
 * No card hidden and no order recorded. The reset saves this value whole, so it replaces both
 * lists together.
 */
const USUAL_CARDS: CardChoices = { dashboardHidden: [], dashboardOrder: [] };

/** Which cards every dashboard shows, and in which order. */
export function DashboardCustomizeDialog({ onClose }: { onClose(): void }) {
  const { settings, update } = useSettings();
  const { dashboardHidden, dashboardOrder } = settings;
  // Receives the current choices and the way to save them. Changes are given as functions of now,
  // because a second quick click can come before the settings of this render are up to date.
  const change = useQuickChanges<CardChoices>({ dashboardHidden, dashboardOrder }, update);

  // Adds the card to the hidden list or takes it out. Spreading now keeps the order, so the saved
  // patch always holds both lists.
  const toggle = (card: DashboardCard) =>
    change((now) => ({ ...now, dashboardHidden: toggled(now.dashboardHidden, card) }));
  // A step of -1 moves the card up and 1 moves it down. The column goes along because the position
  // counts within it.
  const move = (column: DashboardColumn, card: DashboardCard, by: number) =>
    change((now) => ({ ...now, dashboardOrder: moveCard(now.dashboardOrder, column, card, by) }));

  // The lists catch clicks in the capture phase, so dropRepeatedClick runs before the handlers of
  // the checkboxes and arrows inside.
  return (
    <Modal title={texts.title} onClose={onClose}>
      <p className="muted">{texts.hint}</p>
      {COLUMNS.map((column) => {
        // The hidden list is not applied here: a hidden card keeps its place with an empty
        // checkbox, so it can be ticked again. The first card cannot go up and the last cannot go
        // down.
        const cards = orderedCards(column, dashboardOrder);
        return (
          <section key={column} className="card-choices">
            <h3 className="card-choices__title">{texts.columns[column]}</h3>
            <ul onClickCapture={dropRepeatedClick}>
              {cards.map((card, index) => {
                const name = texts.cards[card];
                return (
                  <li key={card} className="card-choices__item">
                    <Checkbox
                      label={name}
                      checked={!dashboardHidden.includes(card)}
                      onChange={() => toggle(card)}
                    />
                    <IconButton
                      icon="up"
                      label={texts.up(name)}
                      disabled={index === 0}
                      onClick={() => move(column, card, -1)}
                    />
                    <IconButton
                      icon="down"
                      label={texts.down(name)}
                      disabled={index === cards.length - 1}
                      onClick={() => move(column, card, 1)}
                    />
                  </li>
                );
              })}
            </ul>
          </section>
        );
      })}
      <footer className="card-choices__footer">
        <Button variant="ghost" onClick={() => change(() => USUAL_CARDS)}>
          {texts.reset}
        </Button>
        <Button variant="secondary" onClick={onClose}>
          {uiTexts.common.close}
        </Button>
      </footer>
    </Modal>
  );
}
