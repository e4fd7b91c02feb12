import Pellar.Themes

// Whether a file of a chat is a picture or a PDF.
Symbol {
    property string file

    name: file.toLowerCase().endsWith(".pdf") ? "doc.richtext" : "photo"
}
