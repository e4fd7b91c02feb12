#include "Creations/Kinds/Deck/Deck.h"

#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Creations/Services.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Web/PagePicture.h"

using SharedChecks::text;
using namespace std::chrono_literals;

static constexpr QSize slideSize(1920, 1080);

QStringList Deck::outlineProblems(const Json &outline, const QString &file)
{
    static const QStringList layouts{"title", "section", "points", "two", "picture", "number", "quote", "table"};
    QStringList problems;
    if (text(outline, "title").isEmpty())
        problems.append(file + " needs a “title”: the presentation's.");
    const QList<Json> slides = SharedChecks::items(outline, "slides");
    if (slides.isEmpty())
        problems.append(file + " needs “slides”: a list, each with “title”, “layout”, “shows” and “notes”.");
    for (qsizetype at = 0; at < slides.size(); ++at) {
        const QString start = file + ": slide " + QString::number(at + 1) + " needs ";
        if (text(slides[at], "title").isEmpty())
            problems.append(start + "a “title”: its point, as a sentence.");
        if (!layouts.contains(text(slides[at], "layout")))
            problems.append(start + "a “layout”: one of " + layouts.join(", ") + '.');
        if (text(slides[at], "shows").isEmpty())
            problems.append(start + "“shows”: what's on it.");
        if (text(slides[at], "notes").isEmpty())
            problems.append(start + "“notes”: what's said there.");
    }
    if (!slides.isEmpty() && text(slides[0], "layout") != layouts[0])
        problems.append(file + ": the first slide's layout is “title”.");
    return StageChecks::limited(problems);
}

QStringList Deck::checkOutline(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths[0];
    return outlineProblems(StageChecks::object(file, creation.folder), file);
}

namespace {

// What a presentation's script says of it.
struct Look {
    QString address;
    qint64 count = 0; // of slides
    QStringList problems;
    QStringList errors; // that the page logged
};

}

static Look look(const QString &folder, const Creation &creation)
{
    const QUrl address = Services::pageOf(folder, creation);
    PagePicture picture(slideSize.width(), address, true);
    const PagePicture::Result page = picture.take(address,
        "if (!window.deck) return JSON.stringify({ count: -1, problems: [] }); "
        "return JSON.stringify({ count: window.deck.count, problems: window.deck.problems() });",
        {}, 30s);
    if (page.status >= 400)
        throw Failure("The presentation's page answered " + QString::number(page.status) + ": it needs an index.html.");
    if (page.scriptProblem)
        throw Failure("The presentation couldn't be checked: " + *page.scriptProblem);
    const Json answer = JsonText::read(page.returned.value_or("").toUtf8()).value_or(Json());
    const qint64 count = JsonObject::integer(answer, "count").value_or(-1);
    if (count < 0)
        throw Failure(
            "The page has no deck: index.html has to load kit/deck.js after its slides (<script src=\"kit/deck.js\"></script>, at the "
            "end of the body)." +
            (page.errors.isEmpty() ? QString() : " It logged: " + page.errors.mid(0, 3).join("; ")));
    return {address.toString(), count, JsonObject::texts(answer, "problems").value_or(QStringList()), page.errors};
}

QStringList Deck::checkSlides(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths[0];
    const qsizetype outlined = SharedChecks::items(StageChecks::object(file, creation.folder), "slides").size();
    const Look deck = look(creation.folder + '/' + check.paths[1], creation);
    QStringList problems = deck.problems;
    if (deck.count != outlined)
        problems.prepend("The deck has " + QString::number(deck.count) + (deck.count == 1 ? " slide and " : " slides and ") + file +
            " has " + QString::number(outlined) +
            ": each slide in the outline is one <section class=\"slide\"> in <main class=\"deck\">. Add the missing ones, or bring " +
            file + " up to date.");
    if (!deck.errors.isEmpty())
        problems.append("The page logged errors:\n  " + deck.errors.mid(0, 6).join("\n  "));
    return StageChecks::limited(problems);
}

void Deck::makePDF(const StageStep &step, const Creation &creation)
{
    const Look deck = look(creation.folder + '/' + step.words[0], creation);
    if (deck.count < 1)
        throw Failure("the deck has no slides yet.");
    QList<QByteArray> slides;
    for (qint64 number = 1; number <= deck.count; ++number) {
        const QUrl address(deck.address + "?slide=" + QString::number(number));
        PagePicture slide(slideSize.width(), address, true);
        slide.webView.resize(slideSize);
        slide.load(address, 30s);
        constexpr double pointsInPixel = 0.75;
        slides.append(slide.webView.pdf(QSizeF(slideSize) * pointsInPixel));
    }
    Files::write(creation.folder + '/' + step.words[1], joined(slides));
}
