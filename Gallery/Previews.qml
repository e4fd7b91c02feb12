import QtQuick
import Pellar.Made

// The window in which a file is looked at, with each kind of file.
Grid {
    width: 1560
    height: 1100
    columns: 3
    spacing: 10

    Repeater {
        model: ["waves.png", "paper.pdf", "letter.md", "table.csv", "waves.mp4", "horn.mp3", "shop/index.html", "drawing.svg", "broken.png"]
        PreviewView { required property string modelData; width: 513; height: 360; name: modelData; file: things.folder + "/" + modelData }
    }
}
