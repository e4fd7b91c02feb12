/*
 * Checks a report against the research behind it: whether the research is complete, whether the
 * text cites its sources, and whether the list of sources at its end is rebuilt without harm to
 * the rest. All three work on strings and JSON alone, with no files, and the last two share one
 * set of research.
 */
#include "Creations/Kinds/Report/Report.h"
#include "Platform/Json.h"

#include <gtest/gtest.h>

// The sources are out of order, one id is written 2.0, and one title holds a line break and a
// heading mark. The list has to come out sorted, with whole numbers and each title on one line.
static const Json research = *JsonText::read(R"({"question": "Why?", "findings": [{"claim": "a", "sources": [1, 2, 3]}], "sources": [
    {"id": 3, "title": "Why?", "date": "2024", "url": "https://c.test"},
    {"id": 1, "title": "A\n## B", "publisher": "Sea", "document": "notes/a.md"}, {"id": 2.0, "title": "C.", "url": "https://b.test"}]})");

TEST(Reports, SayWhatTheirResearchLacks)
{
    EXPECT_EQ(Report::researchProblems(research, "s.json"), QStringList());
    // An id of true and a citation of "2" as text aren't numbers. So source 2 also counts as
    // unused, although a finding seems to name it.
    const std::pair<const char *, QStringList> cases[] = {
        {"{}",
            {"s.json needs the “question” the report answers.",
                "s.json needs “sources”: at least two, so no claim rests on one voice alone.",
                "s.json needs “findings”: what the sources establish, each a “claim” with the “sources” it rests on."}},
        {R"({"question": "a", "sources": [{"id": true, "title": "T"}, {"id": 2, "url": "b.test", "kind": "Data"}, {"id": 2, "title": "b"}],
             "findings": [{"claim": "a", "sources": ["2"]}, {"claim": "", "sources": [9, 9], "confidence": "High"}]})",
            {"s.json: source 1 (“T”) needs an “id”: its number, as the report cites it.", "s.json: source 2 needs a “title”.",
                "s.json: source 2's url (“b.test”) isn't a web address.",
                "s.json: source 2's kind is “Data”; it's one of primary, secondary, data, opinion.", "s.json: two sources have the id 2.",
                "s.json: source 3 (“b”) needs where a reader finds it: a “url”, or a “document” in a knowledge bundle (bundle/file.md).",
                "s.json: finding 1 needs the “sources” it rests on, by id. A claim nothing supports is a gap: put it in “gaps”.",
                "s.json: finding 2 needs its “claim”: one sentence that could be wrong.",
                "s.json: finding 2 cites 9, 9, which aren't sources.",
                "s.json: finding 2's confidence is “High”; it's high, medium or low.",
                "s.json: no finding rests on source 2. Take out what the research doesn't use."}},
    };
    for (const auto &[json, problems] : cases)
        EXPECT_EQ(Report::researchProblems(*JsonText::read(json), "s.json"), problems);
}

TEST(Reports, CiteWhatTheyRestOn)
{
    // A range cites all it spans: [2 – 3] covers 2 and 3, and the backward [4-2] still covers 2. A
    // bracket directly before a parenthesis is a link and cites nothing, and the [1] under Sources
    // is the list itself, so source 1 remains uncited.
    const std::pair<const char *, QStringList> cases[] = {
        {"One [1], two [2 – 3].", {}},
        {"A link [2](x) only.\n## Sources\n[1] A",
            {"R.md cites nothing yet: put the number of the source a statement rests on after it, in square brackets ([1], [2, 5])."}},
        {"[7] [2](x) [4-2] (so)\n## Sources\n[1]\n# Appendix\n[3]",
            {"R.md cites [4], [7], which aren't sources in s.json.",
                "R.md never cites source 1 of s.json: cite it where the report rests on it, or take it out of s.json."}},
    };
    for (const auto &[text, problems] : cases)
        EXPECT_EQ(Report::citationProblems(text, research, "R.md", "s.json"), problems) << text;
}

TEST(Reports, EndWithTheirSourcesAndKeepAllElse)
{
    // The text has a Sources chapter of its own, which is prose and has to stay. In the list,
    // titles ending in a mark such as C. or Why? get no second full stop.
    const QString list =
                      "\n\n## Sources\n\n[1] A ## B. Sea. Knowledge bundle document notes/a.md\n\n[2] C. https://b.test\n\n[3] Why? 2024. "
                      "https://c.test\n",
                  own = "# Tea\n\n## Sources\n\nWater gives 40 percent [1].\n\n## Appendix\n\nMore";
    // The second case feeds in a finished report and expects it back unchanged, so the list can be
    // renewed repeatedly. In the third an old list goes while the words after it stay, and in the
    // last a bare heading is replaced.
    const std::pair<QString, QString> cases[] = {
        {own, own},
        {own + list, own},
        {own + "\n\n## Sources\n\n[1] Old\n[2] Older\n\nThanks to everybody.\n", own + "\n\nThanks to everybody."},
        {"Text\n## Sources", "Text"},
    };
    for (const auto &[before, kept] : cases)
        EXPECT_EQ(Report::withSources(before, research), kept + list);
}
