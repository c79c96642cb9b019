import './theme.css';
import './base.css';
import './shell/frame/shell.css';
import './shell/frame/title-bar.css';
import './shell/frame/sidebar.css';
import './shell/look/docking.css';
import './core/sync/banner.css';

import { aiEngine } from './ai-engine';
import { aiSecretary } from './ai-secretary';
import { backups } from './backups';
import { calendar } from './calendar';
import { clients } from './clients';
import { community } from './community';
import { giro } from './giro';
import { images } from './images';
import { ledger } from './ledger';
import { mail } from './mail';
import { manual } from './manual';
import { messaging } from './messaging';
import { notices } from './notices';
import { ocr } from './ocr';
import { output } from './output';
import { papers } from './papers';
import { people } from './people';
import { profile } from './profile';
import { quoteIntelligence } from './quote-intel';
import { quotes } from './quotes';
import { reminders } from './reminders';
import { reports } from './reports';
import { startApp } from './shell/start-app';
import { signTools } from './signtools';
import { smartInput } from './smartinput';
import { statements } from './statements';
import { taxMail } from './taxmail';
import { update } from './update';
import { widgets } from './widgets';
import { workspaces } from './workspaces';

/** The order of starting, and so of wrapping: a later feature's wrapper runs outermost. */
void startApp([
  // The workspace is chosen before anything reads its rows.
  workspaces,
  people,
  images,
  profile,
  output,
  mail,
  papers,
  calendar,
  reminders,
  quotes,
  ledger,
  statements,
  clients,
  giro,
  reports,
  taxMail,
  smartInput,
  aiEngine,
  ocr,
  aiSecretary,
  quoteIntelligence,
  messaging,
  signTools,
  notices,
  community,
  widgets,
  manual,
  backups,
  update,
]);
