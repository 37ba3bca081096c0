import type { VNode } from 'preact';
import { pixelSign } from '../../../base/page/kit/pixel_sign.js';

/** Each icon has 12 rows of 12 pixels. A letter stands for a color, and a dot is empty. */
const ART = {
  add: '....nnnn....|....nyyn....|....nyyn....|....nyyn....|nnnnnyynnnnn|nyyyyyyyyyyn|nyyyyyyyyyyn|nnnnnyynnnnn|....nyyn....|....nyyn....|....nyyn....|....nnnn....',
  library:
    '............|.rr.bb.pp...|.rr.bb.ppyy.|.rr.bb.ppyy.|nnnnnnnnnnnn|n..........n|n.yy.rr.bb.n|n.yy.rr.bb.n|nnnnnnnnnnnn|n..........n|n..........n|............',
  maker:
    '...nnnnnn...|..nggggggn..|.nggnnnnggn.|nggn....nggn|ngn......ngn|ngn......ngn|ngn......ngn|ngn......ngn|nggn....nggn|.nggnnnnggn.|..nggggggn..|...nnnnnn...',
  slice:
    '..nnnnnnnn..|..nyyyyyyn..|..nyyyyyyn..|..nnnnnnnn..|............|bb.bb.bb.bb.|............|..nnnnnnnn..|..nyyyyyyn..|..nyyyyyyn..|..nyyyyyyn..|..nnnnnnnn..',
  magnet:
    'nnnn....nnnn|nggn....nggn|nggn....nggn|nnnn....nnnn|nrrn....nrrn|nrrn....nrrn|nrrn....nrrn|nrrrn..nrrrn|.nrrrnnrrrn.|.nrrrrrrrrn.|..nrrrrrrn..|...nnnnnn...',
  shapes:
    '............|...nnnnnn...|..nbbbbbbn..|.nbbbbbbbbn.|nbbbnnnnbbbn|nbbn....nbbn|nbbn....nbbn|nbbn....nbbn|nbbn....nbbn|nbbn....nbbn|nnnn....nnnn|............',
  pose: '....nnn.....|....nyn..nn.|....nnn.nn..|..nnnnnnn...|.nn.nnn.....|nn..nnn.....|....nnn.....|....nnnnn...|...nn..nn...|..nn....nn..|.nn......nn.|............',
  motion:
    '............|nnnnnnnnnnnn|nbbbbbbbbbbn|nbbbwbbbbbbn|nbbbwwwbbbbn|nbbbwwwwwbbn|nbbbwwwwwbbn|nbbbwwwbbbbn|nbbbwbbbbbbn|nbbbbbbbbbbn|nnnnnnnnnnnn|............',
  print:
    'nnnnnnnnnnnn|n..........n|n....nn....n|n....yy....n|n....rr....n|n...rrrr...n|n..rrrrrr..n|n..rrrrrr..n|nnnnnnnnnnnn|nggggggggggn|nnnnnnnnnnnn|............',
  closedPrinter:
    'nnnnnnnnnnnn|nnnnnnnnnnnn|nnllllllllnn|nnllllllllnn|nnlllttlllnn|nnlllttlllnn|nnllttttllnn|nnllttttllnn|nnttttttttnn|nnnnnnnnnnnn|nnnnnnnnnnnn|............',
  openPrinter:
    '.nn.........|.nn.........|.nnnnnnnnnn.|.nnnnnnnnnn.|.nn...rr....|.nn...rr....|.nn.........|.nn..rrrr...|.nn..rrrr...|.nn.rrrrrr..|nnnnnnnnnnnn|nnnnnnnnnnnn',
  framePrinter:
    'nnnnnnnnnnnn|nnnnnnnnnnnn|nnwwwyywwwnn|nnwwwyywwwnn|nnwwwwwwwwnn|nnwwwppwwwnn|nnwwppppwwnn|nnwwppppwwnn|nnwppppppwnn|nnnnnnnnnnnn|nnnnnnnnnnnn|............',
  drawing:
    'nnnnnnnnn...|nwwwwwwwnn..|nwbbbbbwwnn.|nwbwwwbwwwn.|nwbwwwbwwwn.|nwbbbbbwwwn.|nwwwwwwwwwn.|nwnnnnnnwwn.|nwwwwwwwwwn.|nwnnnnwwwwn.|nnnnnnnnnnn.|............',
  camera:
    '............|...nnnnn....|nnnngggnnnnn|nggggggggggn|nggnnnnngggn|nggnbbbngyyn|nggnbbbngggn|nggnbbbngggn|nggnnnnngggn|nggggggggggn|nnnnnnnnnnnn|............',
  search:
    '..nnnn......|.nwwwwn.....|nwwwwwwn....|nwwwwwwn....|nwwwwwwn....|nwwwwwwn....|.nwwwwn.....|..nnnnnn....|......nnn...|.......nnn..|........nnn.|.........nn.',
  select:
    '.n..........|.nn.........|.nwn........|.nwwn.......|.nwwwn......|.nwwwwn.....|.nwwwwwn....|.nwwwwwwn...|.nwwwnnnn...|.nwnnwn.....|.nn.nwwn....|.....nn.....',
  move: '.....nn.....|....nnnn....|...n.nn.n...|..n..nn..n..|.nn..nn..nn.|nnnnnnnnnnnn|nnnnnnnnnnnn|.nn..nn..nn.|..n..nn..n..|...n.nn.n...|....nnnn....|.....nn.....',
  rotate:
    '...nnnnn..n.|..nn...nnnn.|.nn.....nnn.|nn.....nnnn.|nn..........|n..........n|n..........n|..........nn|.nnnn.....nn|.nnn.....nn.|.nnnn...nn..|.n..nnnnn...',
  scale:
    '......nnnnnn|........nnnn|.......nnnnn|......nnn.nn|.....nnn...n|nnnnnnn.....|nyyyyyn.....|nyyyyyn.....|nyyyyyn.....|nyyyyyn.....|nyyyyyn.....|nnnnnnn.....',
  brush:
    '..........nn|.........nyn|........nyn.|.......nyn..|......nyn...|.....nyn....|...nnnn.....|..nrrnn.....|.nrrrrn.....|.nrrrn......|nrrrn.......|nnnn........',
  bucket:
    '...nnn......|..n...n.....|..n.nnnn....|..nnwwwwn...|..nwwwwwwn..|.nwwwwwwwrn.|nwwwwwwwrrr.|.nrrrrrrnrr.|..nrrrrn.rr.|...nrrn..rr.|....nn....r.|............',
  picture:
    '............|nnnnnnnnnnnn|nbbbbbbbbyyn|nbbbbbbbbyyn|nbbbpbbbbbbn|nbbpppbbbpbn|nbpppppbpppn|nppppppppppn|nppppppppppn|nnnnnnnnnnnn|............|............',
  points:
    'nnn......nnn|nyn......nyn|nnnggggggnnn|..g......g..|..g......g..|..g......g..|..g......g..|..g......g..|..g......g..|nnnggggggnnn|nnn......nnn|nnn......nnn',
  edges:
    'yy.........g|yy........gg|yy........g.|yy........g.|yy........g.|yy........g.|yy........g.|yy........g.|yy........g.|yy........g.|yygggggggggg|yy..........',
  faces:
    'nnnnnnnnnnnn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nnnnnnnnnnnn',
  grab: '............|........nn..|.......n..n.|......n...n.|.....n....n.|....nyy..n..|...nyyy.n...|..nyyyynn...|.nyyyyyyyn..|nyyyyyyyyyn.|nnnnnnnnnnnn|............',
  draw: '............|............|....nnnn....|...nyyyyn...|..nyyyyyyn..|.nyyyyyyyyn.|nnyyyyyyyynn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nnnnnnnnnnnn|............',
  smooth:
    '............|............|............|.....nnn....|..nnnyyynn..|nnyyyyyyyynn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nnnnnnnnnnnn|............',
  flatten:
    '............|bbbbbbbbbbbb|............|nnnnnnnnnnnn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nyyyyyyyyyyn|nnnnnnnnnnnn|............',
  inflate:
    '.....bb.....|....bbbb....|............|...nnnnnn...|b.nyyyyyyn.b|bbnyyyyyynbb|bbnyyyyyynbb|b.nyyyyyyn.b|...nnnnnn...|............|....bbbb....|.....bb.....',
  pinch:
    '............|.....nn.....|.....nn.....|....nyyn....|bb..nyyn..bb|.bb.nyyn.bb.|bb.nyyyyn.bb|..nyyyyyyn..|nnyyyyyyyynn|nyyyyyyyyyyn|nnnnnnnnnnnn|............',
} as const;

export type IconName = keyof typeof ART;

const drawn = new Map<IconName, VNode>();

export function icon(name: IconName): VNode {
  const sign = drawn.get(name) ?? pixelSign(ART[name]);
  drawn.set(name, sign);
  return sign;
}
