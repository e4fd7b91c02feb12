/*
 * Turns symbol names into outlines and paints them. A table read from the resources says whether a
 * name is a glyph of the symbol font or a drawing in an SVG file; either way the outline is laid
 * out in a square of one fixed size and kept for the rest of the run. Painting scales that square
 * to the text size.
 */
#include "Themes/Symbol.h"

#include <QFile>
#include <QFontDatabase>
#include <QGlyphRun>
#include <QPainter>
#include <QPainterPath>
#include <QRawFont>
#include <QRegularExpression>
#include <QTextLayout>

static constexpr qreal perTextSize = 1.3; // the square's side, for text of size 1

static QString read(const QString &file)
{
    QFile resource(":/Pellar/Themes/Symbols/" + file);
    return resource.open(QIODevice::ReadOnly) ? QString::fromUtf8(resource.readAll()) : QString();
}

// From each name to a glyph of the font, or to "own" for a drawing of that name.
static const QMap<QString, QString> &table()
{
    static const QMap<QString, QString> table = [] {
        QMap<QString, QString> names;
        // The first line is skipped. If the file can't be read, the table stays empty and no name
        // is found.
        for (const QString &line : read("symbols.tsv").split('\n', Qt::SkipEmptyParts).mid(1))
            names.insert(line.section('\t', 0, 0), line.section('\t', 1, 1));
        return names;
    }();
    return table;
}

static QPainterPath glyph(const QString &name)
{
    static const int font = QFontDatabase::addApplicationFont(":/Pellar/Themes/Symbols/Framework7Icons-Regular.ttf");
    QFont face(QFontDatabase::applicationFontFamilies(font).value(0));
    // With the pixel size equal to the square's side, the glyph's outline needs no scaling.
    face.setPixelSize(Symbol::square);
    QTextLayout line(name, face);
    line.beginLayout();
    line.createLine();
    line.endLayout();
    const QList<QGlyphRun> runs = line.glyphRuns();
    // A name that the font knows is one glyph.
    if (runs.size() != 1 || runs[0].glyphIndexes().size() != 1)
        return {};
    // A glyph's outline is placed around its baseline, so it is moved down by the ascent to start
    // at the top of the square.
    return runs[0].rawFont().pathForGlyph(runs[0].glyphIndexes()[0]).translated(0, runs[0].rawFont().ascent());
}

// Our own drawings know four commands: M, L, C and Z, each with absolute places.
static QPainterPath drawing(const QString &name)
{
    static const QRegularExpression outline(" d=\"([^\"]*)\"");
    // Only the first outline in the file is read, and each letter and number must stand apart
    // between spaces.
    const QStringList words = outline.match(read(name + ".svg")).captured(1).split(' ', Qt::SkipEmptyParts);
    QPainterPath path;
    for (int at = 0; at < words.size();) {
        const QString command = words[at++];
        // Takes the next two words and moves on: in "M 4 8 L 10 8", at is 1 after the M, so the
        // place is (4, 8) and at becomes 3, the L.
        const auto place = [&] {
            at += 2;
            return QPointF(words.value(at - 2).toDouble(), words.value(at - 1).toDouble());
        };
        if (command == "M") {
            path.moveTo(place());
        } else if (command == "L") {
            path.lineTo(place());
        } else if (command == "C") {
            // The first two places get names because C++ doesn't fix the order in which arguments
            // are worked out, and each call moves at.
            const QPointF first = place(), second = place();
            path.cubicTo(first, second, place());
        } else {
            // Each word that isn't M, L or C ends up here, so a further pair of numbers needs its
            // own letter in front.
            path.closeSubpath();
        }
    }
    path.setFillRule(Qt::WindingFill);
    return path;
}

QStringList Symbol::names()
{
    return table().keys();
}

QPainterPath Symbol::outline(const QString &name)
{
    static QHash<QString, QPainterPath> known;
    const auto found = known.constFind(name);
    if (found != known.cend())
        return *found;
    const QString source = table().value(name);
    const QPainterPath path = source.isEmpty() ? QPainterPath() : source == "own" ? drawing(name) : glyph(source);
    if (path.isEmpty() && !name.isEmpty())
        qWarning("No symbol is called %s.", qPrintable(name));
    // Empty outlines are kept as well, so a wrong name is looked up and warned of only once.
    return known.insert(name, path).value();
}

Symbol::Symbol(QQuickItem *parent) : Drawing(parent)
{
    const auto fit = [this] { setImplicitSize(std::round(size() * perTextSize), std::round(size() * perTextSize)); };
    connect(this, &Symbol::sizeChanged, this, fit);
    fit();
}

void Symbol::draw(QPainter &painter, const QSizeF &room) const
{
    const qreal side = size() * perTextSize;
    painter.translate((room.width() - side) / 2, (room.height() - side) / 2);
    painter.scale(side / square, side / square);
    const QPainterPath path = outline(name());
    // The colour without its opacity: fill and line overlap, and would be denser there if they
    // were see-through. The opacity comes with the last fill.
    const QColor full(color().rgb());
    painter.fillPath(path, full);
    // The drawings have one weight; heavier ones get a line around them.
    const qreal heavier = (weight() - QFont::Normal) / 100.0 * 0.7;
    // Bold, 700, gives 3 * 0.7 = 2.1 units of the square, half of it outside the outline. Weights
    // below normal come out negative and get no line.
    if (heavier > 0)
        painter.strokePath(path, QPen(full, heavier, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    // Last, so that the line doesn't show where it lies on the fill.
    painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    // The last fill must reach the whole viewport in its own coordinates. It fades all that is
    // there, so the painter's surface must hold nothing but this symbol.
    painter.resetTransform();
    painter.fillRect(painter.viewport(), color());
}
