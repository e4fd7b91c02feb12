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

    // Nobody should go on in the belief that all is kept, such as when the disk is full.
    function attempt(work) {
        try {
            work();
            trouble.text = "";
            return true;
        } catch (error) {
            trouble.text = "What this app keeps can't be reached: " + error.message;
            return false;
        }
    }

    property bool isSaved: true // as it stands on the screen

    // Another window of this app may have saved more meanwhile.
    onActiveChanged: {
        if (active && isSaved && app.enabled)
            attempt(() => {
                const saved = Store.load(app.kept);
                if (JSON.stringify(saved) !== JSON.stringify(app.kept))
                    app.kept = saved;
            });
    }

    App {
        id: app
        anchors.fill: parent
        onEdited: isSaved = attempt(() => Store.save(kept))
        // What couldn't be read isn't written over.
        Component.onCompleted: enabled = attempt(() => { kept = Store.load(kept); })
    }
    footer: Label {
        id: trouble
        visible: text !== ""
        padding: 12
        wrapMode: Text.Wrap
    }
}
