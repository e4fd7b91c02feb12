import Pellar.Themes

// A movement. It is there at once when the user wants few movements.
Fade {
    duration: Motion.isReduced ? 0 : response * 1.5
}
