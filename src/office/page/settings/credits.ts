interface Credit {
  name: string;
  pkg?: string;
  license: string;
  notice: string;
}

export const CREDITS: readonly Credit[] = [
  {
    name: 'Electron',
    pkg: 'electron',
    license: 'MIT License',
    notice: 'Copyright (c) Electron contributors. Copyright (c) 2013-2020 GitHub Inc.',
  },
  {
    name: 'Chromium',
    license: 'BSD 3-Clause License',
    notice: 'Copyright 2015 The Chromium Authors. Its own components are listed in LICENSES.chromium.html.',
  },
  { name: 'Node.js', license: 'MIT License', notice: 'Copyright Node.js contributors.' },
  {
    name: 'Figtree',
    pkg: '@fontsource-variable/figtree',
    license: 'SIL Open Font License 1.1',
    notice: 'Copyright 2022 The Figtree Project Authors.',
  },
  {
    name: 'Preact',
    pkg: 'preact',
    license: 'MIT License',
    notice: 'Copyright (c) 2015-present Jason Miller.',
  },
  {
    name: 'three.js',
    pkg: 'three',
    license: 'MIT License',
    notice: 'Copyright 2010-2026 three.js authors.',
  },
  {
    name: 'three-mesh-bvh',
    pkg: 'three-mesh-bvh',
    license: 'MIT License',
    notice: 'Copyright (c) 2018 Garrett Johnson.',
  },
  {
    name: 'markdown-it',
    pkg: 'markdown-it',
    license: 'MIT License',
    notice: 'Copyright (c) 2014 Vitaly Puzrin, Alex Kocharin.',
  },
  {
    name: 'Clipper',
    pkg: 'clipper-lib',
    license: 'Boost Software License 1.0',
    notice: 'Copyright Angus Johnson 2010-2017.',
  },
  {
    name: 'sharp',
    pkg: 'sharp',
    license: 'Apache License 2.0',
    notice: 'Copyright 2013 Lovell Fuller and others. It uses libvips (LGPL 3.0 or later).',
  },
  {
    name: 'fontkit',
    pkg: 'fontkit',
    license: 'MIT License',
    notice: 'Copyright Devon Govett.',
  },
  {
    name: 'resvg',
    pkg: '@resvg/resvg-wasm',
    license: 'Mozilla Public License 2.0',
    notice: 'Copyright yisibl and the resvg authors. Its source is at github.com/yisibl/resvg-js.',
  },
  {
    name: 'imagetracerjs',
    pkg: 'imagetracerjs',
    license: 'The Unlicense',
    notice: 'Released into the public domain by András Jankovics.',
  },
  {
    name: 'Lettering: Bebas Neue, Great Vibes, Lobster, Montserrat, Pacifico',
    license: 'SIL Open Font License 1.1',
    notice:
      'Copyright 2010 Dharma Type. Copyright 2015 The Great Vibes Pro Project Authors. Copyright 2010 The Lobster Project Authors, with Reserved Font Name "Lobster". Copyright 2024 The Montserrat.Git Project Authors. Copyright 2018 The Pacifico Project Authors.',
  },
  {
    name: 'Lettering: Luckiest Guy, Permanent Marker, Roboto Slab',
    license: 'Apache License 2.0',
    notice:
      'Copyright 2010 Brian J. Bonislawsky DBA Astigmatic. Copyright 2010 Font Diner, Inc. Copyright 2018 The Roboto Slab Project Authors.',
  },
  {
    name: 'uqr',
    pkg: 'uqr',
    license: 'MIT License',
    notice: 'Copyright (c) Project Nayuki. Copyright (c) 2023 Anthony Fu.',
  },
  {
    name: 'word-list',
    pkg: 'word-list',
    license: 'MIT License',
    notice: 'Copyright (c) Sindre Sorhus.',
  },
  {
    name: 'Lists of names: zxcvbn-ts',
    license: 'MIT License',
    notice: 'Copyright (c) Dan Wheeler, Dropbox and zxcvbn-ts.',
  },
];
