/*
 * Checks the search of the Library against its real catalogue, so new or renamed designs can break
 * a test just as a change to the search can. The catalogue is arranged into shelves once, and the
 * direct searches share that result. `TYPED` pins which design comes first for a query. The tests
 * after it pin what has to stay out, how several ideas take turns, and which queries come back
 * empty.
 */
import { createRequire } from 'node:module';
import { expect, test } from 'vitest';
import type { PartsCatalogue } from './catalogue.js';
import { designsFor, search } from './search.js';
import { shelves } from './shelves.js';

/**
 * An ES module has no `require` of its own, so one is made to load the CommonJS data. The type is
 * only asserted here, not checked.
 */
const catalogue = createRequire(import.meta.url)('./catalogue_data.cjs') as PartsCatalogue;
/**
 * `search()` keeps its index by the identity of this array, so the index is built once for all
 * direct searches. Changing the array in place would leave that index outdated.
 */
const all = shelves(catalogue);

test('empty categories get no shelf', () => {
  const { categories, starters } = catalogue;
  const empty = { id: 'empty', label: 'Empty', subs: [] };
  const found = shelves({ ...catalogue, categories: [...categories, empty] });
  expect(found.some(({ wares }) => wares.length === 0)).toBe(false);
  // The total shows that no tile is lost or doubled. A part whose `cat` matches no category would
  // land on no shelf and make the count too low.
  expect(found.flatMap(({ wares }) => wares)).toHaveLength(catalogue.parts.length + starters.length);
});

/** What people type in shops, and the designs of which one has to be found first. */
const TYPED: Record<string, string> = {
  keychain: 'name_keychain',
  'key ring': 'name_keychain',
  keychian: 'name_keychain',
  'I want a name keychain for my daughter Zoë': 'name_keychain',
  lithopane: 'litho_cylinder_lamp litho_moon_lamp',
  'lithophane lamp': 'litho_cylinder_lamp litho_cylinder_name_lamp litho_moon_lamp',
  'moon lamp': 'litho_moon_lamp',
  nightlight: 'litho_night_light litho_name_night_light',
  'lamp shade': 'spiral_lamp_shade hexagon_lamp_shade',
  'mushroom lamp': 'mushroom_lamp',
  mushrom: 'mushroom_wall_shelf mushroom_planter mushroom_lamp',
  fidgit: 'spinner_ring infinity_flip_chain',
  'fidget spinner': 'spinner_ring',
  jewellery: 'branch_jewelry_tree',
  'jewelry holder': 'branch_jewelry_tree jewelry_drawer_tray_insert',
  'ring holder': 'hand_ring_holder',
  'trinket dish': 'trinket_dish_trio leaf_trinket_dish',
  earrings: 'geometric_frame_earrings statement_drop_earrings organic_hoop_earrings flower_drop_earrings',
  'name necklace': 'script_name_necklace',
  bracelet: 'elastic_link_bracelet lattice_cuff_bracelet',
  'hair clip': 'decorative_hair_comb',
  shelves: 'floating_ring_plant_shelf diamond_geometric_wall_shelf',
  knives: 'slotted_universal_knife_block',
  'toothbrush holder': 'toothbrush_block_with_tray',
  'business card holder': 'pocket_card_case',
  'soap dish': 'travel_soap_case',
  'flower pot': 'japandi_ribbed_planter',
  plantar: 'japandi_ribbed_planter wall_pocket_planter_trio',
  'succulent planter': 'turtle_succulent_planter',
  vases: 'bud_vase_trio organic_wavy_vase',
  'watering can': 'tiny_watering_can bottle_watering_head',
  'headphone stand': 'headset_stand_side_hook',
  'pencil holder': 'turntable_utensil_caddy under_desk_drawer',
  'phone stand': 'name_phone_stand',
  'desk phone stand': 'name_phone_stand',
  'desktop pen holder': 'turntable_utensil_caddy',
  'phone holder for car': 'vent_clip_phone_cradle',
  'bicycle hook': 'wall_wheel_bike_hook',
  'laptop stand': 'two_slot_laptop_dock vertical_laptop_dock',
  'xbox controller holder': 'two_tier_controller_stand',
  'airpods case': 'earbud_case earbud_case_dock',
  'cable orgnizer': 'coiled_cable_display_stand power_strip_cable_box',
  'watch stand': 'pillow_watch_stand',
  'remote holder': 'stepped_remote_holder',
  'key holder': 'custom_key_hook_rack',
  'coat hook': 'shaped_wall_hook_set',
  'paper towel holder': 'under_cabinet_towel_brackets',
  'spice rack': 'spice_lid_word_toppers tiered_spice_drawer_insert',
  'measuring spoons': 'level_measuring_spoons',
  'chip clip': 'flex_chip_bag_clips',
  'jar opener': 'jar_opener',
  'cofee scoop': 'coffee_scoop_bag_clip',
  'wine stopper': 'name_bottle_stopper',
  coaster: 'monogram_coaster_set spider_web_coasters',
  'coffee mug': 'coffee_mug_keycap wall_mug_peg_rack',
  'cookie cutters': 'cookie_cutter',
  'christmas cookie cutter': 'christmas_tree_cutters',
  'cookie stamp': 'name_cookie_stamp',
  xmas: 'christmas_countdown_block',
  'xmas ornaments': 'litho_xmas_ornament_set litho_name_ornament',
  'tree topper': 'burst_star_topper',
  'stocking holder': 'stocking_holder',
  'advent calendar': 'advent_calendar_box',
  pumpkin: 'pumpkin_lamp_shell',
  'halloween decorations': 'halloween_door_sign halloween_village_set',
  'easter bunny': 'flexi_bunny easter_cutter_set',
  'mr and mrs sign': 'mr_mrs_sign',
  'wedding sign': 'mr_mrs_sign',
  'name sign': 'name_script_sign led_name_sign bubble_name_sign',
  'family sign': 'est_year_sign',
  'star map': 'star_map_plaque',
  'book ends': 'rainbow_arch_bookends dark_academia_bookends initial_bookends',
  dinosaur: 'mini_dinosaur_set flexi_raptor flexi_long_neck_dino',
  dinos: 'mini_dinosaur_set flexi_raptor flexi_long_neck_dino',
  'articulated dragon': 'crystal_wing_flexi_dragon',
  'dragon egg': 'dragon_egg_twist',
  axolotyl: 'baby_axolotl_trio flexi_axolotl_frills flexi_axolotl',
  capybara: 'mini_capybara_family mini_capybara flexi_capybara',
  snake: 'flexi_rainbow_snake flexi_rattlesnake',
  shark: 'flexi_great_white',
  'dice tower': 'wizard_spire_tower castle_dice_tower',
  'd&d': 'hex_dice_vault hex_dice_tray',
  'dnd miniatures': 'wizard_hero_mini knight_hero_mini',
  'deck box': 'magnet_lid_deck_box',
  'magic cards': 'magnet_lid_deck_box',
  'board game organizer': 'game_night_caddy game_box_insert',
  puzzles: 'tangram_puzzle_set continent_puzzle kid_name_puzzle maze_lid_puzzle_box',
  'marble run': 'tilt_labyrinth_maze',
  'spinning top': 'spinning_top_trio',
  keycap: 'animal_artisan_keycap',
  'dog tag': 'bone_name_dog_tag',
  'dog bowl stand': 'raised_bowl_stand name_bowl_stand',
  'leash holder': 'leash_wall_hook name_leash_hook_rack',
  'cat toy': 'cat_lattice_ball jointed_cat_toy_wand',
  'bird house': 'cottage_birdhouse',
  'fairy door': 'fairy_door_frame fairy_door_name',
  toothfairy: 'tooth_fairy_door tooth_fairy_box',
  'picture frames': 'floating_photo_frame',
  'fridge magnets': 'photo_fridge_magnet_frames',
  'pill organizer': 'pill_organizer_week',
  'yarn bowl': 'swirl_slot_yarn_bowl',
  'pegboard hooks': 'pegboard_hook_assortment',
  'drill bit holder': 'stepped_drill_bit_block',
  'medal hanger': 'medal_hanger',
  'cosplay helmet': 'scifi_visor_helmet',
  'elf ears': 'pointed_elf_ear_tips',
  lightsaber: 'laser_sword',
  tshirt: 'tshirt',
  't shirt': 'tshirt',
  't rex': 'mini_dinosaur_set flexi_raptor flexi_long_neck_dino',
  corgi: 'flexi_breed_dog',
  'golden retriever': 'flexi_breed_dog',
  'glasses stand': 'sunglasses_organizer',
  'eyeglass holder': 'sunglasses_organizer',
  'fathers day': 'initial_cufflinks text_tie_clip',
  "father's day gift": 'initial_cufflinks text_tie_clip',
  'ps5 stand': 'two_tier_controller_stand',
  'nintendo switch dock': 'handheld_console_cradle',
  'kindle holder': 'tablet_wall_mount',
  'pumpkin planter for Halloween': 'ghost_planter',
  'dog bowl': 'raised_bowl_stand',
  hero: 'body_hero',
};

// Each value lists ids separated by spaces, and any one of them may come first. "key ring" is
// joined to "keyring", which finds "keychain" with 0.85. "keychian" has eight letters, so up to 2
// slips are allowed, and its two swapped letters count as 1.
test.each(Object.entries(TYPED))('"%s" first finds %s', (typed, ids) => {
  // With no result, `?.` gives undefined, so the test fails with a readable message instead of a
  // TypeError.
  expect(ids.split(' ')).toContain(search(all, typed)[0]?.id);
});

// Each pair guards one rule of the matching. "catapult" without "cat" leaves "apult", which isn't
// a word. "pillow" is only two letters longer than "pill", and at least three are needed. Other
// holders are added only if more than one word is typed, so "shelves" alone brings no hooks.
// "headphone" is in `OTHER_THINGS`.
test.each([
  ['cat', 'mini_catapult'],
  ['pill', 'pillow_watch_stand'],
  ['shelves', 'over_door_hook'],
  ['phone', 'desk_edge_headphone_hook'],
])('"%s" doesn\'t find %s', (typed, id) => {
  expect(search(all, typed).map((ware) => ware.id)).not.toContain(id);
});

// "stand" and "holder" are wide words, so a tile that matches nothing else is dropped once the
// query also has a word that isn't wide. Without that rule, every stand and holder could pass the
// filter.
test("a search for the stand of one thing doesn't find all other stands", () => {
  for (const typed of ['ps5 stand', 'kindle holder', 'quest 3 stand'])
    expect(search(all, typed).length).toBeLessThan(20);
});

test('the best design of every idea comes first', () => {
  const ideas = ['Pumpkin planters for Halloween', 'flexi dragons', 'a submarine', 'beanie'];
  // `designsFor()` takes the catalogue and arranges its own shelves, so it doesn't use `all`. Its
  // first round takes the best design of each idea in the order of `ideas`, and an idea without
  // designs adds nothing.
  const found = designsFor(catalogue, ideas, 5).map(({ id }) => id);
  expect(found.slice(0, 2)).toEqual(['ghost_planter', 'crystal_wing_flexi_dragon']);
  // Four ideas give at most four designs in the first round, so a full list of five proves that
  // later rounds fill it up.
  expect(found).toHaveLength(5);
  expect(found).not.toContain('beanie');
});

// These come back empty for different reasons. Blanks and an emoji contain no words, so there is
// nothing to match. "airtag" is unknown but still isn't a wide word, so matching "holder" alone
// isn't enough. "train" is ignored in descriptions, and "trail" is 2 slips away, while a word of
// five letters allows only 1.
test.each(['a submarine', 'train', 'chair', 'tiger', 'stapler', 'whistle', 'airtag holder', '  ', '🙂'])(
  '"%s" finds nothing',
  (typed) => {
    expect(search(all, typed)).toEqual([]);
  },
);
