interface Slot {
  /** Id of the header button that the tool's page script creates. */
  id: string;
  about: string;
}

export const SECTIONS: { title: string; slots: Slot[] }[] = [
  {
    title: 'Make and sell',
    slots: [
      { id: 'sellBtn', about: 'Buyers design their piece and paste a code on Etsy' },
      { id: 'photoToolBtn', about: 'Clean listing photos with the background taken out' },
      { id: 'cutBtn', about: 'Ready-made Cricut, Silhouette and laser files' },
    ],
  },
  {
    title: 'Run your shop',
    slots: [
      { id: 'shopBtn', about: 'Money, stock and your order board' },
      { id: 'watchBtn', about: 'An alert when a print fails' },
    ],
  },
];

export const SLOTS = SECTIONS.flatMap((section) => section.slots);
