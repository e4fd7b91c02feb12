import QtQuick
import QtQuick.Controls
import QtQuick.Layouts

// The whole app. It fills whatever holds it: its window, a picture or a test.
Page {
    id: app

    // What the app keeps. The window gives what was saved, a picture or a test gives a sample.
    property var kept: ({count: 0})
    // After a change that the user made: the window saves it.
    signal edited

    // From the first moment it is what it will be when it was saved: a date is a text then.
    function change(changes) {
        kept = JSON.parse(JSON.stringify(Object.assign({}, kept, changes)));
        edited();
    }

    ColumnLayout {
        anchors.centerIn: parent
        spacing: 24

        Label {
            Layout.alignment: Qt.AlignHCenter
            font.pixelSize: 64
            text: app.kept.count
        }
        Button {
            Layout.alignment: Qt.AlignHCenter
            text: "Add one"
            onClicked: app.change({count: app.kept.count + 1})
        }
    }
}
