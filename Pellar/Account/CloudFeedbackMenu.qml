import QtQuick
import Pellar.Account
import Pellar.Kit

// What the user can write about to whoever runs the hosted service.
PushButton {
    id: button

    text: "Feedback"
    onClicked: topics.popup(button, 0, height + 4)

    PopMenu {
        id: topics
        Instantiator {
            model: CloudFeedback.topics
            delegate: PopMenuItem {
                required property string modelData
                text: modelData
                onTriggered: Links.open(CloudFeedback.draft(modelData))
            }
            onObjectAdded: (at, item) => topics.insertItem(at, item)
        }
    }
}
