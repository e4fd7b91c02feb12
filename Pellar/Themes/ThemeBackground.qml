import QtQuick
import Pellar.Themes

// The background of a window, or of the chat in it.
Background {
    theme: Surroundings.theme
    backdrop: Surroundings.backdrop
    Accessible.ignored: true
}
