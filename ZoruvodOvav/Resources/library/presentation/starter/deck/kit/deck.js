// Shows the slides one at a time, and finds what can't be read on them. The harness asks window.deck.
(() => {
  const deck = document.querySelector('main.deck');
  const slides = deck ? [...deck.querySelectorAll('section.slide')] : [];
  const asked = Number(new URLSearchParams(location.search).get('slide')); // one slide alone, for a picture of it
  const width = 1920, height = 1080;
  let current = 0;

  const notes = document.createElement('aside');
  notes.className = 'deck-notes';
  notes.hidden = true;

  function fit() {
    if (!deck) return;
    const room = innerHeight * (notes.hidden ? 1 : 0.7);
    const zoom = asked ? innerWidth / width : Math.min(innerWidth / width, room / height);
    const left = asked ? 0 : (innerWidth - width * zoom) / 2, top = asked ? 0 : (room - height * zoom) / 2;
    for (const slide of slides) slide.style.transform = zoom == 1 && !left && !top ? '' : `translate(${left}px, ${top}px) scale(${zoom})`;
    if (asked) {
      deck.style.height = `${height * zoom}px`;
      document.documentElement.style.height = document.body.style.height = 'auto';
    }
  }

  function show(number) {
    current = Math.max(0, Math.min(slides.length - 1, number));
    slides.forEach((slide, at) => slide.classList.toggle('current', at == current));
    const own = slides[current]?.querySelector('.notes');
    notes.innerHTML = own ? own.innerHTML : 'No notes for this slide.';
    if (!asked) history.replaceState(null, '', `#${current + 1}`);
  }

  const fill = () => document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen();
  const next = () => show(current + 1), back = () => show(current - 1);
  const keys = {
    ArrowRight: next, ArrowDown: next, PageDown: next, ' ': next, Enter: next,
    ArrowLeft: back, ArrowUp: back, PageUp: back, Backspace: back,
    Home: () => show(0), End: () => show(slides.length - 1),
    f: fill, n: () => { notes.hidden = !notes.hidden; fit(); },
  };
  const isInUse = target => target.closest?.('a, button, input, select, textarea, summary, audio, video, .deck-notes');

  if (!asked) {
    addEventListener('keydown', event => {
      const does = keys[event.key.length == 1 ? event.key.toLowerCase() : event.key];
      if (!does || event.ctrlKey || event.altKey || event.metaKey || isInUse(event.target)) return;
      event.preventDefault();
      does();
    });
    addEventListener('click', event => {
      if (!isInUse(event.target) && !String(getSelection())) event.clientX < innerWidth / 3 ? back() : next();
    });
    addEventListener('hashchange', () => show(Number(location.hash.slice(1)) - 1));
  }
  addEventListener('resize', fit);

  // What can't be seen or read on a slide, a sentence each. Places are measured in the slide's own pixels, however large it is drawn.
  function problemsOf(slide, name) {
    const frame = slide.getBoundingClientRect(), zoom = frame.width / width;
    const problems = [], least = 24, margin = 30;
    const inside = box => ({
      left: (box.left - frame.left) / zoom, top: (box.top - frame.top) / zoom,
      right: (frame.right - box.right) / zoom, bottom: (frame.bottom - box.bottom) / zoom,
    });
    const quoted = text => `“${[...text.replace(/\s+/g, ' ').trim()].slice(0, 40).join('')}”`;
    const sides = ['bottom', 'right', 'left', 'top'];
    let isCut = false, hasSmall = false, farthest = null;

    const texts = document.createTreeWalker(slide, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
      const text = texts.currentNode, parent = text.parentElement, range = document.createRange();
      range.selectNodeContents(text);
      const box = range.getBoundingClientRect();
      if (!text.data.trim() || !box.width || parent.closest('script, style')) continue;
      const room = inside(box);
      for (const side of sides)
        if (room[side] < (farthest?.room ?? margin)) farthest = { text: quoted(text.data), side, room: room[side] };
      for (let around = parent; around != slide && !isCut; around = around.parentElement) {
        const cut = around.getBoundingClientRect();
        if (getComputedStyle(around).overflow != 'visible' && !parent.closest('svg')
            && (box.bottom - cut.bottom > 2 * zoom || box.right - cut.right > 2 * zoom)) {
          isCut = true;
          problems.push(`${name}: ${quoted(text.data)} is cut off by the box around it.`);
        }
      }
      const size = parent.closest('svg') ? box.height / zoom : parseFloat(getComputedStyle(parent).fontSize);
      if (size < least && !hasSmall) {
        hasSmall = true;
        problems.push(`${name}: ${quoted(text.data)} is too small to read from afar: ${Math.round(size)} pixels, where ${least} are needed.`);
      }
    }
    if (farthest)
      problems.unshift(`${name}: ${farthest.text} ` + (farthest.room < 0
        ? `runs off the slide at the ${farthest.side}, by ${Math.ceil(-farthest.room)} pixels.`
        : `comes too close to the ${farthest.side} edge: leave ${margin} pixels.`) + ' Say less, or make two slides of it.');
    for (const picture of slide.querySelectorAll('img, video')) {
      const source = picture.getAttribute('src') ?? '', room = inside(picture.getBoundingClientRect());
      if (picture.error || (picture.complete && !picture.naturalWidth)) problems.push(`${name}: ${source.slice(0, 80)} didn't load.`);
      else if (picture.getBoundingClientRect().height < 40 * zoom) problems.push(`${name}: there's no room left for ${source.slice(0, 80)}.`);
      else if (sides.some(side => room[side] < -2)) problems.push(`${name}: ${source.slice(0, 80)} runs off the slide.`);
    }
    return problems;
  }

  slides.forEach((slide, at) => { slide.dataset.number = at + 1; });
  if (deck) deck.after(notes);
  if (asked) deck?.classList.add('alone');
  show((asked || Number(location.hash.slice(1)) || 1) - 1);
  fit();

  window.deck = {
    count: slides.length,
    problems: () => slides.flatMap((slide, at) => problemsOf(slide, `slide ${at + 1}`)).slice(0, 12)
      .map(problem => [...problem].slice(0, 200).join('')),
  };
})();
