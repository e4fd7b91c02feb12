pragma Singleton
import QtQuick
import Pellar.Themes

// What every view draws with. `import Pellar.Themes`, and then:
//
//   Words { text: "…"; color: Theme.secondary; font.pixelSize: 12 }    text, in the theme's ink unless it says otherwise
//   Symbol { name: "folder.fill"; size: 12; weight: Font.Medium }      a symbol, by the names of symbols.tsv
//   Rectangle { color: Theme.primary(0.08); radius: 7 }                black or white at an opacity, whichever the theme needs
//   Plate { fill: Theme.glass; line: Theme.rimLine }                   a shape whose fill, edges or shadow are more than one colour
//   Behavior on x { Spring { response: Motion.selection } }            a movement; at once when the user wants few movements
//   Behavior on color { Fade { response: Motion.small } }              a change of colour or opacity
//   ThemeBackground { anchors.fill: parent }                           the background of a window or a chat
//   TopFade { background: …; width: list.width }                       lets the top of a list fade into that background
//   Wording.fileBrowser                                                a word that names this system
//   Surroundings.boundWorkspace                                        the workspace that the window belongs to, if it does to one
//
// Controls come from Pellar.Kit: PushButton, PageButton, PanelIconButton, SquareButton, Press for a button of one's own, Field,
// TextBox, Toggle, CheckBox, Chooser, PillSwitch, SubtabStrip, FormPanel, Trouble, Popover, PopMenu, Question, SidebarList and its rows,
// SidebarSurface, CardSurface, ScrollArea. `make gallery` draws them all.
//
// Sizes are logical pixels, those of text whole ones. Never take a colour from the desktop's palette.
QtObject {
    readonly property var values: Surroundings.theme
    readonly property bool isLight: values.isLight

    // Text and symbols.
    readonly property color ink: values.ink.colour
    readonly property color secondary: values.secondary
    readonly property color tertiary: values.tertiary
    readonly property color accent: values.accent
    readonly property color accentInk: values.accentInk // the accent for words and symbols
    readonly property color inkOnChosen: values.inkOnChosen // words and symbols on what is chosen
    readonly property color inkOnAccent: inkOn(accent)
    readonly property color inkOnHeading: isLight ? inkOnChosen : "white"
    readonly property color paper: isLight ? Qt.rgba(1, 1, 1, 0.55) : Qt.rgba(0, 0, 0, 0.24) // behind code and other raw text
    readonly property color red: isLight ? "#C2241B" : "#FF5A4F"
    readonly property color redInk: isLight ? "#96170F" : "#FF8F85" // the same for words on a breath of it
    readonly property color orange: isLight ? "#E88A00" : "#FF9F2E"
    readonly property color amber: isLight ? "#8A4C00" : orange // the same for words
    readonly property color yellow: isLight ? "#DDAE00" : "#FFD43A"
    readonly property color green: isLight ? "#1FA74A" : "#3BD16A"
    readonly property color mint: isLight ? "#00B8AE" : "#63E6E2"
    readonly property color teal: isLight ? "#2A9FB8" : "#40C8E0"
    readonly property color cyan: isLight ? "#2C9BD6" : "#64D2FF"
    readonly property color blue: isLight ? "#1F74E8" : "#3D94FF"
    readonly property color indigo: isLight ? "#5856D6" : "#5E5CE6"
    readonly property color purple: isLight ? "#A24BD0" : "#BF5AF2"

    // Fills and edges that change from top to bottom: for a Plate.
    readonly property var chosen: values.chosen
    readonly property var headline: values.headline
    readonly property var bar: values.bar
    readonly property var deep: values.deep
    readonly property var heading: values.heading
    readonly property var glass: values.glass
    readonly property var bevelLine: values.bevelLine
    readonly property var rimLine: values.rimLine

    // Sizes of text.
    readonly property int caption: 10
    readonly property int callout: 12
    readonly property int body: 13
    readonly property int title: 22
    readonly property string monospaced: "JetBrains Mono"

    function primary(opacity: real): color {
        return isLight ? Qt.rgba(0, 0, 0, opacity) : Qt.rgba(1, 1, 1, opacity)
    }

    // For words on another strong colour.
    function inkOn(ground: color): color {
        return values.inkOn(ground)
    }

    // For the fill or the line of a Plate.
    function ramp(top: color, bottom: color): var {
        return Surroundings.ramp(top, bottom)
    }
}
