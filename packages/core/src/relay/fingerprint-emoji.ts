/**
 * Turns a text table into the list from which `fingerprint` picks its pictures, once, when the
 * module loads. The table has 32 rows of 8 entries, 256 in all, so a byte is itself the index: 0
 * is the dog, 8 the koala that opens the second row, 255 the footprints. Trimming comes before
 * splitting, since the leading line break would otherwise make an empty first entry and move all
 * the others up by one. Adding or removing an entry in the middle shifts those after it in the
 * same way, and with fewer than 256 some bytes would show as empty text.
 */
export interface FingerprintEmoji {
  readonly emoji: string;
  readonly name: string;
}

/**
 * One picture for each value of a byte. Both sides of a channel look them up by themselves, so a
 * change of their order makes honest people see different fingerprints.
 */
export const FINGERPRINT_EMOJI: readonly FingerprintEmoji[] = `
🐶 dog, 🐱 cat, 🐭 mouse, 🐹 hamster, 🐰 rabbit, 🦊 fox, 🐻 bear, 🐼 panda
🐨 koala, 🐯 tiger, 🦁 lion, 🐮 cow, 🐷 pig, 🐸 frog, 🐵 monkey, 🐔 hen
🐧 penguin, 🐦 bird, 🦆 duck, 🦅 eagle, 🦉 owl, 🦇 bat, 🐺 wolf, 🐗 boar
🐴 horse, 🦄 unicorn, 🐝 bee, 🐛 caterpillar, 🦋 butterfly, 🐌 snail, 🐞 ladybird, 🐜 ant
🦂 scorpion, 🐢 turtle, 🐍 snake, 🦎 lizard, 🐙 octopus, 🦑 squid, 🦐 shrimp, 🦀 crab
🐡 pufferfish, 🐬 dolphin, 🐳 whale, 🦈 shark, 🐊 crocodile, 🦓 zebra, 🐘 elephant, 🦏 rhinoceros
🐪 camel, 🦒 giraffe, 🐑 sheep, 🐐 goat, 🦌 deer, 🦃 turkey, 🦔 hedgehog, 🐲 dragon
🌵 cactus, 🎄 fir tree, 🌴 palm tree, 🍀 clover, 🍁 maple leaf, 🍄 mushroom, 🐚 shell, 🌹 rose
🌻 sunflower, 🌷 tulip, 🌍 globe, 🌙 moon, ⭐ star, 🔥 fire, 🌈 rainbow, ⛄ snowman
⚡ lightning, 🌊 wave, 🍏 apple, 🍐 pear, 🍊 orange, 🍋 lemon, 🍌 banana, 🍉 watermelon
🍇 grapes, 🍓 strawberry, 🍒 cherries, 🍑 peach, 🍍 pineapple, 🥥 coconut, 🥝 kiwi, 🍅 tomato
🍆 aubergine, 🥑 avocado, 🥦 broccoli, 🥒 cucumber, 🌽 corn, 🥕 carrot, 🥔 potato, 🥐 croissant
🍞 bread, 🥨 pretzel, 🧀 cheese, 🥚 egg, 🥞 pancakes, 🥓 bacon, 🍔 burger, 🍟 chips
🍕 pizza, 🌭 hot dog, 🥪 sandwich, 🌮 taco, 🍝 spaghetti, 🍜 noodle soup, 🍣 sushi, 🍦 ice cream
🎂 cake, 🍭 lollipop, 🍫 chocolate, 🍿 popcorn, 🍩 doughnut, 🍪 biscuit, 🌰 chestnut, 🍯 honey
🥛 milk, 🍼 baby bottle, ☕ coffee, 🍷 wine, 🍺 beer, 🍸 cocktail, 🍴 cutlery, 🥄 spoon
⚽ football, 🏀 basketball, 🏈 rugby ball, 🎾 tennis ball, 🎱 billiard ball, 🏓 table tennis, 🏹 bow, 🎣 fishing rod
🥊 boxing glove, 🛶 canoe, 🎿 skis, 🏆 trophy, 🎪 circus tent, 🎨 palette, 🎬 clapperboard, 🎤 microphone
🎧 headphones, 🎹 piano, 🥁 drum, 🎷 saxophone, 🎺 trumpet, 🎸 guitar, 🎻 violin, 🎲 dice
🎯 dartboard, 🎳 bowling, 🎮 game controller, 🧩 jigsaw piece, 🚗 car, 🚕 taxi, 🚌 bus, 🚑 ambulance
🚒 fire engine, 🚜 tractor, 🚲 bicycle, 🛵 scooter, 🚂 steam engine, 🚁 helicopter, 🚀 rocket, 🛸 flying saucer
⛵ sailing boat, 🚢 ship, ⚓ anchor, 🚦 traffic light, 🗿 stone head, 🗽 statue, 🏰 castle, 🎡 big wheel
⛲ fountain, 🌋 volcano, ⛺ tent, 🏠 house, 🏭 factory, ⛪ church, 🌉 bridge, ⌚ watch
📱 phone, 💻 laptop, 💾 floppy disk, 📷 camera, 📺 television, 📻 radio, ⏰ alarm clock, ⌛ hourglass
🔋 battery, 🔌 plug, 💡 light bulb, 🔦 torch, 💰 money bag, 💎 diamond, 🔧 spanner, 🔨 hammer
🔩 bolt, 🧲 magnet, 💣 bomb, 🔪 knife, 🔮 crystal ball, 🔭 telescope, 🔬 microscope, 💊 pill
💉 syringe, 🧬 double helix, 🧹 broom, 🧺 basket, 🚽 toilet, 🛁 bathtub, 🔑 key, 🚪 door
🧸 teddy bear, 🎁 present, 🎈 balloon, 🎀 ribbon, 📦 parcel, 📜 scroll, 📅 calendar, 📌 pin
📎 paper clip, 📏 ruler, 📐 set square, 🔒 padlock, 📚 books, 🧯 fire extinguisher, 👑 crown, 🎩 top hat
👓 glasses, 👔 tie, 👖 jeans, 🧣 scarf, 🧤 gloves, 🧦 socks, 👗 dress, 👟 running shoe
👠 high heel, 🎒 rucksack, 💍 ring, 💄 lipstick, ☔ umbrella, 🤖 robot, 👻 ghost, 👽 alien
🎃 pumpkin, 👀 eyes, 👂 ear, 👃 nose, 🦴 bone, 🦷 tooth, 🧠 brain, 👣 footprints
`
  .trim()
  .split(/,\s|\n/)
  .map((entry) => {
    // The first space ends the emoji and the rest is the name: "🎄 fir tree" gives "🎄" and ["fir",
    // "tree"]. A second space after a comma would stay at the front of the entry and leave its
    // emoji empty.
    const [emoji = "", ...name] = entry.split(" ");
    // Joining puts back the spaces of names with several words, here "fir tree".
    return { emoji, name: name.join(" ") };
  });
