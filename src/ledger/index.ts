import { vendorMetaReader, vendorMetaWriter } from '../backups/snapshot';
import type { Feature } from '../shell/feature';
import './party/directory';
import { getVendorMetaMap, saveVendorMetaMap } from './party/vendor-meta';
import './view-rows';

export const ledger: Feature = {
  name: 'ledger',
  wrap() {
    vendorMetaReader.fill(getVendorMetaMap);
    vendorMetaWriter.fill(saveVendorMetaMap);
  },
};
