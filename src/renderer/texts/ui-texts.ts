import { about } from './about';
import { account } from './account';
import { activity } from './activity';
import { backup } from './backup';
import { board } from './board';
import { calendar } from './calendar';
import { choiceList } from './choice-list';
import { classification } from './classification';
import { clock } from './clock';
import { common } from './common';
import { dashboard } from './dashboard';
import { day } from './day';
import { devices } from './devices';
import { document } from './document';
import { errors } from './errors';
import { focus } from './focus';
import { history } from './history';
import { leave } from './leave';
import { lock } from './lock';
import { nav } from './nav';
import { pages } from './pages';
import { period } from './period';
import { recoveryKey } from './recovery-key';
import { recurrence } from './recurrence';
import { reminder } from './reminder';
import { report } from './report';
import { search } from './search';
import { settings } from './settings';
import { sheet } from './sheet';
import { storage } from './storage';
import { task } from './task';
import { taskReport } from './task-report';
import { template } from './template';
import { update } from './update';
import { welcome } from './welcome';
import { word } from './word';
import { workspace } from './workspace';

/** Every text that the window shows, prints or writes into a workbook. */
export const uiTexts = {
  common,
  day,
  errors,
  leave,
  nav,
  welcome,
  recoveryKey,
  lock,
  workspace,
  task,
  period,
  report,
  taskReport,
  choiceList,
  devices,
  storage,
  classification,
  reminder,
  recurrence,
  history,
  activity,
  dashboard,
  calendar,
  board,
  focus,
  search,
  document,
  clock,
  word,
  sheet,
  template,
  pages,
  account,
  about,
  update,
  settings,
  backup,
};
