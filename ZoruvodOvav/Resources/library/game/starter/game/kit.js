/* The game kit: time, drawing, keys, pointer, pictures and sounds. Leave it as it is: the game is in main.js. */
'use strict';

/* Makes the game of this page, which is then window.game.
   width, height   the size in which it is drawn; the page shows it as large as it can
   actions         what a player can do, with the keys for it: { jump: ['Space', 'pointer'] }. "start" is there: Enter, a click or a touch
   pictures        files by name; game.pictures.ship can be drawn
   sounds          by name, files ('hit.mp3', or { file, loop, volume }) or tones ({ from, to, seconds, wave, volume })
   begin           gives the state: an object whose "screen" says where the game is
   update          changes the state, 60 times a second: update(state, input, game)
   draw            draws it, as often as the screen shows a picture: draw(pen, state, game) */
function createGame({ width = 960, height = 540, actions = {}, pictures = {}, sounds = {}, begin, update, draw }) {
  const canvas = document.querySelector('canvas') || document.body.appendChild(document.createElement('canvas'));
  const pen = canvas.getContext('2d');
  const keys = { ...actions, start: [...(actions.start || []), 'Enter', 'pointer'] };
  const pointer = { x: null, y: null, isDown: false }; // where the player points; x and y are null while they use the keys
  const game = { width, height, state: null, error: null, isStill: false, pictures: {}, ready: null, advance, sound, silence };
  window.game = game;

  // What is held down, and what was struck since the last step, however short.
  const held = new Set(), struck = new Set();
  let before = new Set(), now = new Set();
  const input = { held: (action) => now.has(action), pressed: (action) => now.has(action) && !before.has(action), pointer };

  function fail(error) {
    game.error = { message: String((error && error.message) || error).slice(0, 500) };
    const place = /([^/\s(]+\.js):(\d+)/.exec((error && error.stack) || '');
    console.error(game.error.message + (place ? ` (${place[1]}:${place[2]})` : ''));
  }

  function attempt(work) {
    if (game.error) return;
    try {
      work();
    } catch (error) {
      fail(error);
    }
  }

  function step(simulated = []) {
    before = now;
    now = new Set(simulated);
    for (const [action, names] of Object.entries(keys))
      if (names.some((name) => held.has(name) || struck.has(name))) now.add(action);
    struck.clear();
    attempt(() => update(game.state, input, game));
  }

  // Lets so many steps pass at once, without sound, while the named actions are held: for trying the game out. Only the last is drawn.
  let isAdvancing = false;
  function advance(steps, simulated = []) {
    isAdvancing = true;
    for (let done = 0; done < steps && !game.error; ++done) step(simulated);
    isAdvancing = false;
    paint();
  }

  function paint() {
    const scale = Math.min(innerWidth / width, innerHeight / height), dots = scale * (window.devicePixelRatio || 1);
    if (canvas.width !== Math.round(width * dots) || canvas.height !== Math.round(height * dots)) {
      canvas.width = Math.round(width * dots);
      canvas.height = Math.round(height * dots);
      canvas.style.width = width * scale + 'px';
    }
    pen.setTransform(canvas.width / width, 0, 0, canvas.height / height, 0, 0);
    pen.clearRect(0, 0, width, height);
    pen.save();
    attempt(() => draw(pen, game.state, game));
    pen.restore();
    if (!game.error) return;
    pen.fillStyle = '#fff';
    pen.font = '20px sans-serif';
    pen.textAlign = 'center';
    pen.fillText('The game has stopped: ' + game.error.message, width / 2, height / 2, width - 40);
  }

  let last = null, due = 0;
  function show(time) {
    requestAnimationFrame(show);
    const passed = last === null ? 0 : (time - last) * 0.06;
    last = time;
    due = Math.min(due + (Math.abs(passed - 1) < 0.2 ? 1 : passed), 5); // most screens show a picture for each step
    for (; due >= 1; --due) if (!game.isStill) step();
    paint();
  }

  // Browsers allow sound only once the player has pressed something.
  let audio = null;
  const playing = {};
  function sound(name) {
    const what = typeof sounds[name] === 'string' ? { file: sounds[name] } : sounds[name];
    if (!what) return fail(`There's no sound called ${name}.`);
    if (!audio || isAdvancing) return;
    if (what.file) {
      if (what.loop && playing[name] && !playing[name].paused) return;
      playing[name] = Object.assign(new Audio(what.file), { loop: !!what.loop, volume: what.volume ?? 1 });
      playing[name].play().catch(() => {});
      return;
    }
    const { from = 440, to = from, seconds = 0.15, wave = 'triangle', volume = 0.2 } = what;
    const tone = audio.createOscillator(), loudness = audio.createGain(), end = audio.currentTime + seconds;
    tone.type = wave;
    tone.frequency.setValueAtTime(from, audio.currentTime);
    tone.frequency.exponentialRampToValueAtTime(to, end);
    loudness.gain.setValueAtTime(volume, audio.currentTime);
    loudness.gain.exponentialRampToValueAtTime(0.001, end);
    tone.connect(loudness).connect(audio.destination);
    tone.start();
    tone.stop(end);
  }

  function silence(name) {
    if (playing[name]) playing[name].pause();
  }

  function press(name) {
    held.add(name);
    struck.add(name);
    if (!audio && window.AudioContext) audio = new AudioContext();
  }

  function point(event) {
    const box = canvas.getBoundingClientRect();
    pointer.x = ((event.clientX - box.left) * width) / box.width;
    pointer.y = ((event.clientY - box.top) * height) / box.height;
  }

  addEventListener('keydown', (event) => {
    if (event.ctrlKey || event.metaKey || event.altKey || !Object.values(keys).flat().includes(event.code)) return;
    event.preventDefault(); // or the page moves
    if (event.repeat) return;
    pointer.x = pointer.y = null;
    press(event.code);
  });
  addEventListener('keyup', (event) => held.delete(event.code));
  addEventListener('pointermove', point);
  addEventListener('pointerdown', (event) => {
    point(event);
    pointer.isDown = true;
    press('pointer');
  });
  for (const end of ['pointerup', 'pointercancel', 'blur'])
    addEventListener(end, () => {
      pointer.isDown = false;
      held.delete('pointer');
      if (end === 'blur') held.clear(); // the keys are let go where nobody tells the page
    });

  attempt(() => (game.state = begin()));
  game.ready = Promise.all(
    Object.entries(pictures).map(([name, file]) => {
      const picture = (game.pictures[name] = new Image());
      picture.src = file;
      return picture.decode().catch(() => fail(`The picture ${file} can't be shown.`));
    }),
  ).then(() => void requestAnimationFrame(show));
  return game;
}
