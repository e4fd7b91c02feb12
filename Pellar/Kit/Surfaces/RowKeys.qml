import QtQuick
import Pellar.Kit

// Lets the keyboard go through the rows of a list or the tiles of a grid, and keeps in sight where it is. However many there are, they are
// one stop for the Tab key:
//   ListView { id: rows; RowKeys { view: rows } }
FocusSight {
    id: keys

    signal missed(int row) // see RowStop

    rows: view.contentItem
    RowStop { view: keys.view; onMissed: row => keys.missed(row) }
}
