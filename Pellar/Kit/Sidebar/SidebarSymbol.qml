import QtQuick
import Pellar.Themes

// The picture of a row that has no other.
Symbol {
    size: 13
    weight: Font.Medium
    color: Theme.secondary
}
