// The members that only some kinds of layers have, by the words of the scene format. On any other layer they are plain
// values, which a script may write and read back without effect.

// read(key, name, kind) gives an array, or undefined when the layer has no such member. write(key, name, values, kind)
// gives whether it has.
function addLayerMembers(table, {read, write}) {
  forEachMember(table, (name, kind) => Object.defineProperty(Layer.prototype, name, {
    configurable: true,
    get() {
      const values = read(this[KEY].key, name, kind);
      return values === undefined ? this[KEY].plain[name] : kind.read(values);
    },
    set(v) {
      if (!write(this[KEY].key, name, kind.send(v), kind)) this[KEY].plain[name] = v;
    },
  }));
}

function asArray(value) { return value === undefined || Array.isArray(value) ? value : [value]; }

const OF_IMAGES = {
  read: (key, name) => asArray(n.layerFlag(key, name)),
  write: (key, name, values) => n.setLayerFlag(key, name, values[0]),
};

const OF_LIGHTS = {
  read: (key, name) => asArray(n.light(key, name)),
  write: (key, name, values) => n.setLight(key, name, ...values),
};

addLayerMembers(
    [
      [NUMBER, 'brightness'],
      [INTEGER, 'colorBlendMode'],
      [FLAG, 'perspective copybackground nointerpolation clampuvs ledsource'],
    ],
    OF_IMAGES);

addLayerMembers(
    [
      [
        NUMBER, `intensity radius exponent innercone outercone density volumetricsexponent lightsourcesize
            cascadedistance0 cascadedistance1 cascadedistance2`
      ],
      [TRIPLE, 'controlpoint'],
      [WORD, 'light'],
      [FLAG, 'usecookie castvolumetrics'],
    ],
    OF_LIGHTS);

addLayerMembers([[FLAG, 'castshadow']], {
  read: (key, name) => OF_IMAGES.read(key, name) ?? OF_LIGHTS.read(key, name),
  write: (key, name, values) => OF_IMAGES.write(key, name, values) || OF_LIGHTS.write(key, name, values),
});

addLayerMembers([[FLAG, 'solid disablepropagation']], {
  read: (key, name) => asArray(n.cursorTarget(key)?.[name === 'solid' ? 1 : 2]),
  write(key, name, [on]) {
    const target = n.cursorTarget(key);
    if (target === undefined) return false;
    return name === 'solid' ? n.setCursorTarget(key, on, target[2]) : n.setCursorTarget(key, target[1], on);
  },
});

addLayerMembers([[NUMBER, 'sortorder']], {
  read: (key) => asArray(n.sortOrder(key)),
  write: (key, name, values) => n.setSortOrder(key, values[0]),
});

addLayerMembers(
    [
      [NUMBER, 'mintime maxtime attenuation mindistance'],
      [WORD, 'playbackmode'],
      [FLAG, 'muteineditor startsilent spatialization'],
    ],
    {
      read: (key, name) => asArray(n.soundMember(key, name)),
      write: (key, name, values) => n.setSoundMember(key, name, values[0]),
    });

// The first of each stands in for a word that is not among them.
const TEXT_STYLE_WORDS = {
  __proto__: null,
  horizontalalign: ['left', 'center', 'right'],
  verticalalign: ['center', 'top', 'bottom'],
  depthtest: ['disabled', 'enabled'],
  anchor: ['none', 'center', 'top', 'topright', 'right', 'bottomright', 'bottom', 'bottomleft', 'left', 'topleft'],
};

// The styles of texts travel as text.
addLayerMembers(
    [
      [WORD, 'font horizontalalign verticalalign anchor depthtest'],
      [NUMBER, 'pointsize maxwidth backgroundbrightness outlinethickness blursize dropshadowsize dropshadowopacity'],
      [INTEGER, 'maxrows'],
      [PAIR, 'padding spacing dropshadowoffset'],
      [TRIPLE, 'backgroundcolor outlinecolor dropshadowcolor'],
      [FLAG, 'limitwidth limitrows limituseellipsis blockalign opaquebackground msdf outline blur dropshadow'],
    ],
    {
      read(key, name, kind) {
        const text = n.textStyle(key, name);
        return text === undefined || kind === WORD ? asArray(text) : parseNumbers(text);
      },
      write(key, name, values, kind) {
        if (n.textStyle(key, name) === undefined) return false;
        const words = TEXT_STYLE_WORDS[name];
        const usable = kind === WORD || values.every(Number.isFinite) && (name !== 'pointsize' || values[0] > 0);
        if (usable) n.setTextStyle(key, name, words && !words.includes(values[0]) ? words[0] : values.join(' '));
        return true;
      },
    });
