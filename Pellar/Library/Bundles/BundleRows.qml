import QtQuick
import QtQuick.Templates as T
import Pellar.Kit

// The rows below the field that looks for words in a bundle.
ListView {
    anchors { fill: parent; topMargin: 48 }
    bottomMargin: 10
    currentIndex: -1
    clip: true
    boundsBehavior: Flickable.StopAtBounds
    spacing: 2
    T.ScrollBar.vertical: ScrollBar { }
}
