import QtQuick
import QtQuick.Controls
import "Store.js" as Store

ApplicationWindow {
    title: "Counter"
    width: 1100
    height: 720
    minimumWidth: 360
    minimumHeight: 400
    visible: true

    App {
        id: app
        anchors.fill: parent
        onEdited: Store.save(kept)
        Component.onCompleted: kept = Store.load(kept)
    }
}
