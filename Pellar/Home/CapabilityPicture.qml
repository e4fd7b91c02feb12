import QtQuick
import Pellar.Themes

// The picture of a ready start.
Artwork {
    property string capability

    name: "Home/Starts/" + capability
    theme: Surroundings.theme
    Accessible.ignored: true
}
