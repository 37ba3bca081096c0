import { pixelSign } from '../../base/page/kit/pixel_sign.js';

/** The icons in the manager's window. */
export const SIGNS = {
  plan: pixelSign(
    '............|.nnnnnnnnn..|.nwwwwwwwn..|.nwnnnnnwn..|.nwwwwwwwn..|.nwnnnnnwn..|.nwwwwwwwn..|.nwnnnwnnnnn|.nwwwwwnyyyn|.nnnnnnnyyyn|.......nyyyn|.......nnnnn',
  ),
  product: pixelSign(
    '.....nn.....|.....nn.....|....nyyn....|....nyyn....|nnnnnyynnnnn|.nyyyyyyyyn.|..nyyyyyyn..|..nyyyyyyn..|..nyyyyyyn..|.nyyynnyyyn.|.nynn..nnyn.|.nn......nn.',
  ),
  check: pixelSign(
    '............|..........nn|.........npn|nn......nppn|npn....nppn.|nppn..nppn..|.nppnnppn...|..nppppn....|...nppn.....|....nn......|............|............',
  ),
  report: pixelSign(
    '............|.........nnn|.........nrn|.....nnn.nrn|.....nyn.nrn|.....nyn.nrn|.nnn.nyn.nrn|.nbn.nyn.nrn|.nbn.nyn.nrn|.nbn.nyn.nrn|nnnnnnnnnnnn|............',
  ),
  film: pixelSign(
    'nnnnnnnnnnnn|nwnwnwnwnwnn|nnnnnnnnnnnn|nbbbwbbbbbbn|nbbbwwbbbbbn|nbbbwwwwbbbn|nbbbwwwwbbbn|nbbbwwbbbbbn|nbbbwbbbbbbn|nnnnnnnnnnnn|nwnwnwnwnwnn|nnnnnnnnnnnn',
  ),
};
