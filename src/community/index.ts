/*
 * Describes the community to the shell: its layers, its menu entry and the subscriptions that
 * `wrap` makes. The detail modal comes from `on-demand`, so the boards' code isn't loaded along
 * with it.
 */
import { workspaceEntered } from '../core/app-events';
import './community.css';
import { firmListsRestored } from '../core/device/firm-lists';
import type { Feature } from '../shell/feature';
import { routeModal } from '../ui';
import { PostDetailModal } from './boards/on-demand';
import { followConnection } from './records/cloud';
import { HubModal } from './sites/hub';
import { HUB_MODAL, openDesignerPelmoHubModal, renderDesignerSitesGrid } from './sites/sites';

export const community: Feature = {
  name: 'community',
  layers: [HubModal, PostDetailModal],
  menu: { designer_hub: openDesignerPelmoHubModal },
  // Each call subscribes again, so it is meant to run once.
  wrap() {
    routeModal(HUB_MODAL, openDesignerPelmoHubModal);
    followConnection();
    workspaceEntered.on(renderDesignerSitesGrid);
    firmListsRestored.on(renderDesignerSitesGrid);
  },
};
