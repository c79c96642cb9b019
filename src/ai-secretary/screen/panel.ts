import { floatingPanel, isPhoneLayout } from '../../ui';

export const drawer = floatingPanel({
  id: 'ai-secretary-drawer',
  boundsKey: 'ai_sec_drawer_bounds_v1',
  size: { width: 460, height: 620 },
  least: { width: 340, height: 380 },
  most: { width: 920, height: 920 },
  enlarged: { width: 760, height: 820 },
  enlargesTo: 'centre',
});

/** A phone's drawer covers what was opened from it. */
export const leaveOnPhone = () => void (isPhoneLayout() && drawer.close());
