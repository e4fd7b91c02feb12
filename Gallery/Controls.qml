import QtQuick
import Pellar.Kit
import Pellar.Themes

// Every control in every state.
Item {
    id: page

    width: 1190
    height: 860

    property string tab: "Rules"
    property var closed: ["Tools"]

    component Part: Column {
        property alias title: heading.text
        spacing: 8
        Words { id: heading; font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.8 } color: Theme.tertiary }
    }

    ThemeBackground { id: ground; anchors.fill: parent }

    SidebarSurface { x: 16; y: 16; width: 250; height: 560; SidebarList {
        anchors.fill: parent
        SidebarHeading { kind: "Agent"; symbol: "person.fill"; title: "Ada Lovelace"; detail: "Writes and checks programs for the team" }
        SidebarSection {
            title: "Agents"; closed: page.closed; onFolded: titles => page.closed = titles
            Column {
                spacing: 2
                SidebarRow { text: "Ada"; symbol: "person.fill" }
                SidebarRow { text: "Under the pointer"; symbol: "folder.fill"; isUnderPointer: true }
                SidebarRow { text: "Chosen"; symbol: "terminal.fill"; isChosen: true }
            }
        }
        SidebarSection { title: "Tools"; closed: page.closed; Item { } }
        SidebarSection {
            title: "Made things"; closed: page.closed
            Column {
                spacing: 2
                SidebarItemRow { text: "Quarterly report"; detail: "Document, 12 pages"; isButton: true; SidebarSymbol { anchors.centerIn: parent; name: "doc.text" } }
                SidebarItemRow { text: "Holiday film"; detail: "Film"; isButton: true; isUnderPointer: true; SidebarSymbol { anchors.centerIn: parent; name: "film" } }
                SidebarItemRow { text: "Without detail"; SidebarSymbol { anchors.centerIn: parent; name: "photo" } }
            }
        }
        Column {
            width: parent.width
            SidebarFact { name: "Model"; value: "A rather long name of a model that is cut" }
            SidebarFact { name: "Started"; value: "Today" }
            SidebarNote { text: "A note explains something in small letters, on as many lines as it needs." }
        }
    } }

    SidebarSurface {
        x: 282; y: 16; width: 420; height: 250
        SubtabStrip {
            y: 40; width: parent.width; groundAbove: 40; groundCorner: 12; leading: 12
            tabs: ["Chats", "Rules", "Files", "Memory"]; selection: page.tab; onChose: tab => page.tab = tab
            symbol: tab => ({ Chats: "bubble.left", Rules: "hand.raised", Files: "folder", Memory: "cpu" })[tab]
        }
        SubtabStrip { y: 84; width: parent.width; tabs: ["Chats", "Rules", "Files"]; selection: page.tab; onChose: tab => page.tab = tab }
        SubtabStrip { y: 150; width: parent.width; groundAbove: 20; isDeep: true; tabs: ["Rules", "Asks", "Answers"]; selection: page.tab }
        RowGround { x: 12; y: 200; width: 190; height: 34; isChosen: true; isSoft: true; Words { x: 12; anchors.verticalCenter: parent.verticalCenter; text: "Chosen softly" } }
        PillSwitch {
            x: 220; y: 203; name: "Layout"; options: ["grid", "list"]; chosen: "grid"
            symbol: option => option === "grid" ? "square.grid.2x2" : "list.bullet"; title: option => option
        }
        Spinner { x: 310; y: 209 }
        Spinner { x: 340; y: 211; size: 12 }
    }

    Part {
        x: 282; y: 284; title: "PAGE BUTTONS"
        Row {
            spacing: 8
            PageButton { text: "Open"; isProminent: true }
            PageButton { text: "Pointer"; isProminent: true; isUnderPointer: true }
            PageButton { text: "Pressed"; isProminent: true; down: true }
            PageButton { text: "Off"; isProminent: true; enabled: false }
        }
        Row {
            spacing: 8
            PageButton { text: "Reveal" }
            PageButton { text: "Pointer"; isUnderPointer: true }
            PageButton { text: "Pressed"; down: true }
            PageButton { text: "Off"; enabled: false }
        }
    }
    Part {
        x: 282; y: 394; title: "PANEL BUTTONS"
        Row {
            spacing: 8
            PanelCloseButton { }
            PanelCloseButton { isUnderPointer: true }
            PanelIconButton { symbol: "arrow.clockwise"; help: "Reload" }
            PanelIconButton { symbol: "trash"; help: "Delete"; isUnderPointer: true }
            PanelIconButton { symbol: "pencil"; help: "Edit"; enabled: false }
            SquareButton { symbol: "magnifyingglass"; help: "Find" }
            SquareButton { symbol: "chevron.left"; help: "Back"; isUnderPointer: true }
            SquareButton { symbol: "plus"; help: "Add"; isGreen: true }
            SquareButton { symbol: "plus"; help: "Add"; isGreen: true; isUnderPointer: true }
            SquareButton { symbol: "plus"; help: "Add"; isGreen: true; side: 24 }
        }
        Row {
            spacing: 8
            PanelTextButton { text: "Rename" }
            PanelTextButton { text: "Pointer"; isUnderPointer: true }
            PanelTextButton { text: "Delete"; isDestructive: true }
            PanelTextButton { text: "Pointer"; isDestructive: true; isUnderPointer: true }
            CopyButton { words: "a" }
            CopyButton { words: "a"; hasTitle: true; isUnderPointer: true }
        }
    }
    Part {
        x: 282; y: 494; title: "CHOOSERS AND SWITCHES"
        Row {
            spacing: 8
            Chooser { name: "Kind"; options: ["All kinds", "Films"]; chosen: "All kinds" }
            Chooser { name: "Kind"; options: ["Newest first"]; chosen: "Newest first"; isUnderPointer: true }
            Chooser { name: "Order"; placeholder: "Order"; isCompact: true }
        }
        Row {
            spacing: 12
            Toggle { text: "On"; checked: true }
            Toggle { text: "Off" }
            Toggle { text: "Disabled"; enabled: false; checked: true }
            CheckBox { text: "Checked"; checked: true }
            CheckBox { text: "Not" }
        }
    }

    FormPanel {
        x: 722; y: 16; width: 440
        title: "New Workspace"; symbol: "folder.badge.plus"; action: "Create"; trouble: "A workspace with this name exists already. Choose another name, or open the one that is there."
        FormField { title: "Name"; note: "Shown in the sidebar and in the titles of windows."; Field { width: parent.width; text: "Studio" } }
        FormField { title: "Handle"; Field { width: parent.width; placeholderText: "studio" } }
        FormField { title: "About"; TextBox { width: parent.width; height: 64; text: "What the agents should know about this workspace.\nIt may take a few lines." } }
        FormField { title: "Focused"; FieldBox { width: parent.width; height: 28; isFocused: true; Words { x: 9; height: 28; verticalAlignment: Text.AlignVCenter; text: "With the keyboard" } } }
    }

    CardSurface { x: 722; y: 500; width: 200; height: 92; Column {
        x: 6; y: 6; width: parent.width - 12
        PopMenuItem { width: parent.width; text: "Open"; symbol: "folder" }
        PopMenuItem { width: parent.width; text: "Highlighted"; highlighted: true }
        PopMenuItem { width: parent.width; text: "Delete"; isDestructive: true }
    } }
    Notice {
        x: 930; y: 490; width: 250; height: 170; symbol: "tray"; title: "Nothing here yet"
        words: "What your agents make appears here as soon as they have made it."
        PushButton { text: "Start a Chat" }
    }
    Part {
        x: 722; y: 610; title: "PUSH BUTTONS"
        Row {
            spacing: 8
            PushButton { text: "Cancel" }
            PushButton { text: "Allow"; isProminent: true }
            PushButton { text: "Off"; enabled: false }
            PushButton { text: "Keyboard"; FocusRing { anchors.fill: parent; radius: 6 } }
        }
        Row {
            spacing: 8
            PushButton { text: "Cancel"; isLarge: true }
            PushButton { text: "Delete"; isLarge: true; isProminent: true; isDestructive: true }
        }
    }
    Part {
        x: 282; y: 600; title: "AN OPEN LIST, AND ONE THAT FADES"
        Chooser {
            name: "Order"; options: ["Newest first", "Oldest first", "By name"]; chosen: "By name"; listWidth: 180
            Component.onCompleted: Qt.callLater(clicked)
        }
    }
    ListView {
        id: list
        x: 500; y: 622; width: 190; height: 130; clip: true; model: 20
        delegate: Words { required property int index; height: 22; text: "Line " + (index + 1) + " of a long list" }
    }
    TopFade { x: list.x; y: list.y; width: list.width; background: ground }
    EdgeTab { x: 0; y: 620; edge: Qt.LeftEdge; help: "Show the sidebar" }
    EdgeTab { x: page.width - width; y: 720; edge: Qt.RightEdge; help: "Show the right sidebar"; isUnderPointer: true }
    EdgeTab { x: 400; y: page.height - height; edge: Qt.BottomEdge; help: "Show the dock" }
    EdgeTab { x: 600; y: 0; edge: Qt.TopEdge; help: "Show the toolbar" }

    PointedPanel { x: 40; y: 620; width: 230; height: 200; pointerOffset: 40 }
    SidebarNothing { x: 50; y: 680; width: 210; symbol: "sparkles"; title: "No skills"; detail: "Skills that you add are listed here." }
}
