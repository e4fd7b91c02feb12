import QtQuick
import QtQuick.Templates as T
import Pellar.Kit

// The scrolling rows of a list that may be long: only those near the view exist.
ListView {
    id: rows

    bottomMargin: 10
    spacing: 2
    clip: true
    boundsBehavior: Flickable.StopAtBounds
    currentIndex: -1
    T.ScrollBar.vertical: ScrollBar { }
    FocusSight { view: rows }
}
