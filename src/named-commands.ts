/** The commands that features below their owner call (`callCommand`), since they mustn't import it. */
declare module './core/command' {
  // TypeScript merges these members into the interface of the same name in core/command. They are
  // types alone: adding a line registers no command, which still has to happen in the owner's own
  // module.
  interface NamedCommands {
    /**
     * An import inside typeof is erased when compiled, so naming the owner here creates no
     * dependency at run time. The signature follows the owner's export: if that is renamed or
     * moved, this line fails to compile. The compiler does not compare the key with the text given
     * to command(), so keep the two the same by hand.
     */
    handleUserCommand: typeof import('./ai-secretary/pipeline').handleUserCommand;
    playAlertChime: typeof import('./calendar/actions/bell').playAlertChime;
    openClientHistoryModal: typeof import('./clients/history/view').openClientHistoryModal;
    openSettlementModal: typeof import('./clients/settlement/open').openSettlementModal;
    copyCurrentEventTaxInvoiceInfo: typeof import('./clients/tax-request').copyCurrentEventTaxInvoiceInfo;
    openDesignerPelmoHubModal: typeof import('./community/sites/sites').openDesignerPelmoHubModal;
    openGiroBillManagerModal: typeof import('./giro/centre').openGiroBillManagerModal;
    toggleGiroBillPaidStatus: typeof import('./giro/operations').toggleGiroBillPaidStatus;
    togglePurchaseStatementTaxStatus: typeof import('./ledger/row-actions').togglePurchaseStatementTaxStatus;
    openErpVoucherModal: typeof import('./ledger/voucher/commands').openErpVoucherModal;
    toggleOfficeChatPanel: typeof import('./messaging/chat/actions').toggleOfficeChatPanel;
    openLoginModal: typeof import('./people/login-modal').openLoginModal;
    openQuoteStatementManagerModal: typeof import('./quotes/studio/open').openQuoteStatementManagerModal;
    sendMorningBriefingForUser: typeof import('./reminders/briefing').sendMorningBriefingForUser;
    shareMonthlyCalendarKakaoPdf: typeof import('./reports/calendar/sheet').shareMonthlyCalendarKakaoPdf;
    openPendingEventImageInMesuro: typeof import('./signtools/measuring/link').openPendingEventImageInMesuro;
    openPhotoReportFromCurrentEvent: typeof import('./signtools/photo-report/commands').openPhotoReportFromCurrentEvent;
    openPurchaseStatementManagerModal: typeof import('./statements/manager').openPurchaseStatementManagerModal;
    /**
     * Commands are listed one by one, even when they share a module with the line above.
     */
    switchPsmLedgerMode: typeof import('./statements/manager').switchPsmLedgerMode;
    openPsmBatchEmailModal: typeof import('./taxmail/batch/session').openPsmBatchEmailModal;
    openPsmHometaxExcelModal: typeof import('./taxmail/hometax/commands').openPsmHometaxExcelModal;
    openPsmAutoScheduleModal: typeof import('./taxmail/schedule/manager/form').openPsmAutoScheduleModal;
    exportHometaxBulkExcel: typeof import('./taxmail/workbook/settlement-export').exportHometaxBulkExcel;
    openWorkspaceModal: typeof import('./workspaces/workspace-modal').openWorkspaceModal;
  }
}

/**
 * Makes this a module. Without a top-level import or export, the block above would declare a new
 * module instead of extending the existing one, and a relative path is not allowed there.
 */
export {};
