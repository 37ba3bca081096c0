import { addFeature } from '../../office/page/api.js';
import { own, ST, type SellTab } from './state.js';

declare global {
  var PLM_SELL: { open(tab?: SellTab): Promise<void>; close(): void; state(): typeof ST };
}

const open = async (tab?: SellTab) => (await import('./window.js')).open(tab);

globalThis.PLM_SELL = {
  open,
  close: () => void import('./window.js').then(({ close }) => close()),
  state: () => ST,
};

addFeature({
  buttons: [
    {
      id: 'sellBtn',
      label: 'Sell personalized',
      title: 'Sell personalized: buyers design their piece and paste a code on Etsy',
      open: () => open(),
    },
  ],
  create(office) {
    own.office = office;
  },
});
