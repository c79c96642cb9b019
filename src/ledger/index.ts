import { vendorMetaReader, vendorMetaWriter } from '../backups/snapshot';
import type { Feature } from '../shell/feature';
import './party/directory';
import { getVendorMetaMap, saveVendorMetaMap } from './party/vendor-meta';
import './party/removal';
import './row-actions';
import './view-rows';

export const ledger: Feature = {
  name: 'ledger',
  wrap() {
    vendorMetaReader.fill(getVendorMetaMap);
    vendorMetaWriter.fill(saveVendorMetaMap);
  },
};
