import QtQuick
import Pellar.Themes

// Stands above a part of a bundle's page.
Words {
    property string title

    text: title.toUpperCase()
    font { pixelSize: 11; weight: Font.DemiBold; letterSpacing: 0.9 }
    color: Theme.secondary
    Accessible.role: Accessible.Heading
    Accessible.name: title
}
