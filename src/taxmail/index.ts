import './taxmail.css';
import './workbook/settlement-export';
import { partyRenamed } from '../books/party/rename';
import { cloudReloaded, rowsChanged, schedulerTicked, userChanged } from '../core/app-events';
import { connectionStatus } from '../core/sync/transfer/status';
import { hasFinancePermission } from '../core/user/rights';
import { mailAccountChanged } from '../mail/account';
import type { Feature } from '../shell/feature';
import { closeModal } from '../ui';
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

function closeMoneyModals(): void {
  for (const id of [DUE_MODAL, SCHEDULE_MODAL, BATCH_MODAL, HOMETAX_MODAL]) closeModal(id);
}

export const taxMail: Feature = {
  name: 'taxmail',
  layers: [HometaxExportModal, BatchMailModal, RulesManagerModal, DueConfirmModal, SmtpGuideModal],
  regions: { 'email-center': ScheduleBanner },
  wrap() {
    userChanged.on(() => hasFinancePermission() || closeMoneyModals());

    rowsChanged.on(({ table }) => table === 'cal_audit_logs' && adoptNewerRules());
    cloudReloaded.on(({ mayHaveMissed }) => mayHaveMissed && refreshRules());
    cloudReloaded.on(moveLetterToFirm);
    mailAccountChanged.on(forgetNotReady);
    partyRenamed.on(renamePartyInRules);
    backUpRules();
    schedulerTicked.on(() => hasUnpublishedRules() && refreshRules());
    schedulerTicked.on(() => checkAndRunScheduledStatementEmails());
  },
  afterConnect: [() => void (connectionStatus().connection === 'none' && moveLetterToFirm())],
};
