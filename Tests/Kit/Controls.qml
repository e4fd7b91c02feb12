import QtQuick
import Pellar.Kit
import Pellar.Themes

Column {
    id: page

    property var heard: []

    function hear(what) { heard = heard.concat(what) }

    PushButton { text: "Go"; onClicked: page.hear("go") }
    PushButton { text: "Off"; enabled: false }
    FormField { title: "About"; TextBox { } }
    Toggle { text: "Sound"; onToggled: page.hear(checked) }
    SubtabStrip { tabs: ["Rules", "Files"]; selection: "Files"; onChose: tab => page.hear(tab) }
    PillSwitch { name: "Layout"; options: ["Grid", "List"]; title: option => option; symbol: () => "folder"; chosen: "Grid"; onChose: option => page.hear(option) }
    Field { name: "Colour"; text: "sky blue" }
    Field { name: "Key"; text: "secret"; echoMode: TextInput.Password }
    SidebarFact { name: "Model"; value: "Opus" }
    Words { text: "Nobody else says this." }
}
