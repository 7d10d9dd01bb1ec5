// The sound that the machine plays, as bands in arrays that are filled anew before scripts run.

const MOST_AUDIO_BUFFERS = 1024;

const audioBuffers = [];
let audioGeneration = -1;  // that all of them hold

engine.registerAudioBuffers = (resolution) => {
  const asked = resolution >>> 0, size = asked === 16 || asked === 32 ? asked : 64;
  if (audioBuffers.length >= MOST_AUDIO_BUFFERS) throw new RangeError('Too many audio buffer registrations');
  n.audioMark();
  const bands = {left: new Float32Array(size), right: new Float32Array(size), average: new Float32Array(size)};
  audioBuffers.push({size, generation: -1, ...bands});
  audioGeneration = -1;
  tellHost();
  return bands;
};

function refreshAudio() {
  const generation = n.audioGeneration();
  if (generation === audioGeneration) return;
  let bands;
  for (let i = audioBuffers.length - 1; i >= 0; --i) {
    const buffer = audioBuffers[i];
    if (buffer.generation === generation) continue;
    if (bands?.[0].length !== buffer.size) bands = n.audio(buffer.size);
    try {
      buffer.left.set(bands[0]);
      buffer.right.set(bands[1]);
      buffer.average.set(bands[2]);
      buffer.generation = generation;
    } catch {
      audioBuffers.splice(i, 1);  // the script has given its memory away
    }
  }
  audioGeneration = generation;
  if (audioBuffers.length === 0) tellHost();
}
