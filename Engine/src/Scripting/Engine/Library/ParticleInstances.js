// What a layer changes of the particles that it plays.

class ParticleInstance {
  constructor(layer) { standFor(this, {layer}, () => n.hasParticles(layer)); }
}

const controlPoints = [0, 1, 2, 3, 4, 5, 6, 7].map((i) => `controlpoint${i} controlpointangle${i}`).join(' ');

forEachMember(
    [[NUMBER, 'alpha size count speed lifetime rate brightness'], [TRIPLE, 'colorn ' + controlPoints]],
    (name, kind) => Object.defineProperty(ParticleInstance.prototype, name, {
      enumerable: true,
      configurable: true,
      get() {
        const value = n.particleInstance(this[KEY].layer, name);
        return value === undefined || kind === NUMBER ? value : kind.read(value);
      },
      set(v) { n.setParticleInstance(this[KEY].layer, name, ...kind.send(v)); },
    }));
