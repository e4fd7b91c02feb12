import QtQuick
import QtQuick.Templates as T
import Pellar.Kit

// The scrolling rows of a list that may be long: only those near the view exist. It scrolls to the row that was chosen elsewhere.
ListView {
    id: rows

    property string chosen // the handle of a record, or empty
    property bool isSought // it isn't listed yet

    function seek() {
        for (let at = 0; isSought && at < count; ++at) {
            const row = model.data(model.index(at, 0), Qt.UserRole)
            if ((row.handle ?? row.name) === chosen) {
                const before = contentY
                positionViewAtIndex(at, ListView.Contain)
                if (contentY !== before)
                    positionViewAtIndex(at, ListView.Center)
                isSought = false
            }
        }
    }

    topMargin: 3 // the first row's ring needs room
    bottomMargin: 10
    spacing: 2
    clip: true
    boundsBehavior: Flickable.StopAtBounds
    currentIndex: -1
    onChosenChanged: {
        isSought = chosen !== ""
        Qt.callLater(seek)
    }
    onCountChanged: Qt.callLater(seek)
    T.ScrollBar.vertical: ScrollBar { }
    FingerDrag { }
    RowKeys { view: rows }
}
