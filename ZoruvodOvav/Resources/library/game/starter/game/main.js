'use strict';

const width = 960, height = 540, ground = 490;

function newRound() {
  return { basket: width / 2, stars: [], steps: 0, score: 0, lives: 3 };
}

createGame({
  width,
  height,
  actions: { left: ['ArrowLeft', 'KeyA'], right: ['ArrowRight', 'KeyD'] },
  sounds: { caught: { from: 520, to: 880, seconds: 0.12 }, missed: { from: 220, to: 110, seconds: 0.3 } },
  begin: () => ({ screen: 'title', best: 0, ...newRound() }),

  update(state, input, game) {
    if (state.screen !== 'playing') {
      if (input.pressed('start')) Object.assign(state, newRound(), { screen: 'playing' });
      return;
    }
    const way = input.held('right') - input.held('left');
    const aim = way || input.pointer.x === null ? state.basket + way * 9 : input.pointer.x;
    state.basket = Math.min(Math.max(aim, 50), width - 50);

    // Stars come faster the longer it goes on.
    const wait = Math.max(70 - state.steps / 60, 25);
    if (state.steps++ % Math.round(wait) === 0) state.stars.push({ x: 60 + Math.random() * (width - 120), y: -20 });
    for (const star of state.stars) {
      star.y += 3 + state.steps / 1200;
      if (star.y > ground - 20 && Math.abs(star.x - state.basket) < 60) {
        star.isGone = true;
        ++state.score;
        game.sound('caught');
      } else if (star.y > ground + 30) {
        star.isGone = true;
        --state.lives;
        game.sound('missed');
      }
    }
    state.stars = state.stars.filter((star) => !star.isGone);
    if (state.lives <= 0) {
      state.screen = 'over';
      state.stars = [];
      state.best = Math.max(state.best, state.score);
    }
  },

  draw(pen, state) {
    pen.fillStyle = '#141b33';
    pen.fillRect(0, 0, width, height);
    pen.fillStyle = '#26304f';
    pen.fillRect(0, ground, width, height - ground);
    pen.textAlign = 'center';
    pen.textBaseline = 'middle';

    pen.font = '36px sans-serif';
    pen.fillStyle = '#ffd166';
    for (const star of state.stars) pen.fillText('★', star.x, star.y);
    pen.fillStyle = '#ef7b5a';
    pen.beginPath();
    pen.roundRect ? pen.roundRect(state.basket - 50, ground - 14, 100, 24, 12) : pen.rect(state.basket - 50, ground - 14, 100, 24);
    pen.fill();

    pen.fillStyle = '#fff';
    if (state.screen === 'playing') {
      pen.font = '24px sans-serif';
      pen.fillText(`${state.score} caught · ${state.lives} ${state.lives === 1 ? 'life' : 'lives'}`, width / 2, 34);
      return;
    }
    pen.font = 'bold 60px sans-serif';
    pen.fillText(state.screen === 'title' ? 'Falling Stars' : `${state.score} caught`, width / 2, 190);
    pen.font = '24px sans-serif';
    pen.fillText(state.screen === 'title' ? 'Catch them with ← and →, or point' : `Your best: ${state.best}`, width / 2, 260);
    pen.fillText('Press Enter, click or touch to start', width / 2, 300);
  },
});
