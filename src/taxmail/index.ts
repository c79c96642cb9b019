/*
 * Plugs the statement mails and the tax invoice export into the shell through one feature object.
 * The shell takes the modals and the banner from it, while `wrap` ties the schedule rules and
 * letters to app events. The handlers pass nothing to each other: what they share lives in the
 * modules they call.
 */
import './taxmail.css';
import './workbook/settlement-export';
import { partyRenamed } from '../books/party/rename';
import { cloudReloaded, rowsChanged, schedulerTicked } from '../core/app-events';
import { connectionStatus } from '../core/sync/transfer/status';
import { mailAccountChanged } from '../mail/account';
import type { Feature } from '../shell/feature';
import { BatchMailModal } from './batch/modal';
import { BATCH_MODAL } from './batch/session';
import { HOMETAX_MODAL } from './hometax/commands';
import { HometaxExportModal } from './hometax/modal';
import { SmtpGuideModal } from './mail/guide';
import { moveLetterToFirm } from './mail/letter';
import { ScheduleBanner } from './schedule/banner';
import { checkAndRunScheduledStatementEmails, forgetNotReady } from './schedule/check';
import { DUE_MODAL } from './schedule/confirmation';
import { DueConfirmModal } from './schedule/due-modal';
import { SCHEDULE_MODAL } from './schedule/manager/form';
import { RulesManagerModal } from './schedule/manager/modal';
import {
  adoptNewerRules,
  backUpRules,
  hasUnpublishedRules,
  refreshRules,
  renamePartyInRules,
} from './schedule/store';

export const taxMail: Feature = {
  name: 'taxmail',
  layers: [HometaxExportModal, BatchMailModal, RulesManagerModal, DueConfirmModal, SmtpGuideModal],
  moneyModals: [DUE_MODAL, SCHEDULE_MODAL, BATCH_MODAL, HOMETAX_MODAL],
  regions: { 'email-center': ScheduleBanner },
  wrap() {
    // Other tables' changes stop at the comparison, so only a change in this one makes the rules
    // be compared again.
    rowsChanged.on(({ table }) => table === 'cal_audit_logs' && adoptNewerRules());
    // Reloads that can't have missed anything skip this, whereas the letter's move below runs on
    // each reload.
    cloudReloaded.on(({ mayHaveMissed }) => mayHaveMissed && refreshRules());
    cloudReloaded.on(moveLetterToFirm);
    mailAccountChanged.on(forgetNotReady);
    partyRenamed.on(renamePartyInRules);
    backUpRules();
    // A tick costs no refresh once there are no unpublished rules left.
    schedulerTicked.on(() => hasUnpublishedRules() && refreshRules());
    schedulerTicked.on(() => checkAndRunScheduledStatementEmails());
  },
  afterConnect: [() => void (connectionStatus().connection === 'none' && moveLetterToFirm())],
};
