import QtQuick
import Pellar.Chat
import Pellar.Themes

// The note, and the figure that walks over it.
Item {
    id: row

    property string note
    property int pass // how often the figure has walked there and back
    property real place: Motion.isReduced ? 1 : 0 // of the figure, from the left end to the right one
    property real sway // its steps, from -1 to 1
    readonly property real stride: Math.min(1, 3 * Math.sin(Math.PI * place)) // none while it stands

    component Walk: NumberAnimation { target: row; property: "place"; duration: 1500; easing { type: Easing.BezierSpline; bezierCurve: [0.333, 0, 0.667, 1, 1, 1] } }
    component Turn: NumberAnimation { target: figure; property: "facing"; duration: 200; easing.type: Easing.InOutQuad }

    SequentialAnimation {
        running: !Motion.isReduced
        loops: Animation.Infinite
        Walk { from: 0; to: 1 }
        PauseAnimation { duration: 1100 }
        Turn { from: 1; to: -1 }
        Walk { from: 1; to: 0 }
        PauseAnimation { duration: 250 }
        Turn { from: -1; to: 1 }
        ScriptAction { script: ++row.pass }
    }
    NumberAnimation on sway { running: !Motion.isReduced; from: 0; to: 2 * Math.PI; duration: 260; loops: Animation.Infinite }

    Item {
        width: figure.x
        height: parent.height
        clip: true
        Words {
            x: 14
            width: Math.max(0, row.width - 27 - figure.width)
            anchors.verticalCenter: parent.verticalCenter
            text: row.note || (row.pass % 2 === 0 ? "Working on the problem…" : "Please wait, still working…")
            font { pixelSize: 12; weight: Font.Medium }
        }
    }
    WorkingFigure {
        id: figure
        x: 7 + row.place * Math.max(0, row.width - width - 14)
        anchors.verticalCenter: parent.verticalCenter
        swing: Math.sin(row.sway) * row.stride
        isLit: true
    }
}
