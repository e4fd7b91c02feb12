import QtQuick
import Pellar.Activity
import Pellar.Kit
import Pellar.Themes

// When a routine runs. Below stand its next runs, or what is wrong.
Column {
    id: times

    required property RoutineEditor editor
    readonly property var draft: editor.draft
    readonly property int kind: draft.kind

    spacing: 6

    Row {
        spacing: 10
        Chooser {
            width: 170
            name: "How often"
            listWidth: 200
            options: [ScheduleKind.Daily, ScheduleKind.Weekdays, ScheduleKind.Weekly, ScheduleKind.Monthly, ScheduleKind.Hourly, ScheduleKind.Once, ScheduleKind.Custom]
            title: kind => ["Every day", "Every weekday", "Every week", "Every month", "Every few hours", "Once", "Custom"][kind]
            chosen: times.kind
            onChose: kind => times.editor.draft.kind = kind
        }
        Chooser {
            width: 140
            visible: times.kind === ScheduleKind.Hourly
            name: "How many hours apart"
            listWidth: 160
            options: times.editor.spans()
            title: hours => hours === 1 ? "every hour" : "every " + hours + " hours"
            chosen: times.draft.every
            onChose: hours => times.editor.draft.every = hours
        }
        Chooser {
            width: 120
            visible: times.kind === ScheduleKind.Monthly
            name: "Day of the month"
            listWidth: 140
            options: Array.from({ length: 28 }, (_, at) => at + 1)
            title: day => "on day " + day
            chosen: times.draft.day
            onChose: day => times.editor.draft.day = day
        }
        Chooser {
            width: 150
            visible: times.kind === ScheduleKind.Weekly
            name: "Day of the week"
            listWidth: 180
            options: [1, 2, 3, 4, 5, 6, 0]
            title: day => "on " + times.editor.weekday(day)
            chosen: times.draft.weekday
            onChose: day => times.editor.draft.weekday = day
        }
        Field {
            visible: times.kind === ScheduleKind.Custom
            name: "Cron expression"
            placeholderText: "0 8 * * 1-5"
            font.family: Theme.monospaced
            text: times.draft.custom
            onTextEdited: times.editor.draft.custom = text
        }
        TimeField {
            visible: times.kind === ScheduleKind.Once
            name: "When"
            hasDate: true
            value: times.draft.date
            earliest: times.editor.routine ? undefined : times.editor.now
            onChose: date => times.editor.draft.date = date
        }
        Words {
            height: 28
            visible: time.visible
            verticalAlignment: Text.AlignVCenter
            text: "at"
            color: Theme.secondary
        }
        TimeField {
            id: time
            visible: times.kind <= ScheduleKind.Monthly
            name: "Time"
            value: new Date(2000, 0, 1, times.draft.hour, times.draft.minute)
            onChose: value => {
                times.editor.draft.hour = value.getHours()
                times.editor.draft.minute = value.getMinutes()
            }
        }
    }
    Words {
        width: parent.width
        visible: text !== ""
        text: times.editor.preview || times.editor.problem
            || (times.kind === ScheduleKind.Custom ? "A cron expression: minute, hour, day of the month, month, day of the week. Runs are 15 minutes apart at least." : "")
        font.pixelSize: Theme.caption
        color: times.editor.preview ? Theme.secondary : times.editor.problem ? Theme.amber : Theme.tertiary
        wrapMode: Text.Wrap
    }
}
