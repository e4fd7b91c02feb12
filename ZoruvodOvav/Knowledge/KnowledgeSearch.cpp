#include "Knowledge/KnowledgeSearch.h"

#include "Formats/Words.h"
#include "Platform/FileCache.h"
#include "Platform/Text.h"

#include <QRegularExpression>
#include <QSet>
#include <algorithm>
#include <cmath>
#include <memory>

using Words::Term;

namespace {

// How much a word counts, by where it stands. What stands in the body counts more the more often, up to a point, and less the longer
// the body is.
namespace Weight {
constexpr double title = 3, labels = 2, description = 1.5, body = 2;
constexpr double saturation = 1.2, lengthEffect = 0.75;
constexpr double related = 0.5; // of a word that only means nearly the same
constexpr double coverage = 0.5; // how much it counts that all words were found
}

// All words of all documents, each kept once and known by its number: a search compares each with the question once.
class Vocabulary {
public:
    using Count = std::pair<quint32, quint32>; // a word's number, and how often it stands there
    using Counts = std::vector<Count>;

    Counts counts(const QString &text)
    {
        const QHash<Term, int> counted = Words::counted(text);
        const std::lock_guard lock(mutex_);
        Counts counts;
        counts.reserve(counted.size());
        for (const auto &[term, count] : counted.asKeyValueRange()) {
            auto number = numbers_.constFind(term);
            if (number == numbers_.cend()) {
                number = numbers_.insert(term, terms_.size());
                terms_.push_back(term);
            }
            counts.push_back({*number, quint32(count)});
        }
        return counts;
    }

    // For each number whether its word passes the test.
    template <class Test>
    std::vector<char> passing(const Test &test) const
    {
        const std::lock_guard lock(mutex_);
        std::vector<char> passing(terms_.size());
        std::ranges::transform(terms_, passing.begin(), test);
        return passing;
    }

    Term term(quint32 number) const
    {
        const std::lock_guard lock(mutex_);
        return terms_[number];
    }

private:
    mutable std::mutex mutex_;
    QHash<Term, quint32> numbers_;
    std::vector<Term> terms_;
};

struct CountedDocument {
    KnowledgeDocument document;
    Vocabulary::Counts title, labels, description, body;
    double length = 0;
};

struct Candidate {
    const KnowledgeBundle *bundle;
    Knowledge::DocumentFile file;
    std::shared_ptr<const CountedDocument> counted;
    double score = 0;
};

}

static Vocabulary &vocabulary()
{
    static Vocabulary vocabulary;
    return vocabulary;
}

// Nothing for a file that can't be read.
static std::shared_ptr<const CountedDocument> counted(const Knowledge::DocumentFile &file)
{
    static FileCache<std::shared_ptr<const CountedDocument>> known;
    return known.value(file.path, [&file]() -> std::shared_ptr<const CountedDocument> {
        std::optional<KnowledgeDocument> document = Knowledge::document(file);
        if (!document)
            return {};
        CountedDocument counted{.title = vocabulary().counts(document->title),
            .labels = vocabulary().counts((QStringList{document->id, document->type} + document->tags).join(' ')),
            .description = vocabulary().counts(document->description),
            .body = vocabulary().counts(document->body)};
        for (const auto &[number, count] : counted.body)
            counted.length += count;
        document->body.clear();
        counted.document = std::move(*document);
        return std::make_shared<const CountedDocument>(std::move(counted));
    });
}

static std::vector<Candidate> candidates(const QList<KnowledgeBundle> &bundles, const QString &type, const QString &tag)
{
    std::vector<Candidate> candidates;
    for (const KnowledgeBundle &bundle : bundles) {
        for (const Knowledge::DocumentFile &file : Knowledge::files(bundle)) {
            const auto counted = ::counted(file);
            if (counted && (type.isEmpty() || counted->document.type.compare(type, Qt::CaseInsensitive) == 0) &&
                (tag.isEmpty() || counted->document.tags.contains(tag, Qt::CaseInsensitive)))
                candidates.push_back({&bundle, file, counted});
        }
    }
    return candidates;
}

// What the words that pass are worth in a document.
static double points(const CountedDocument &in, const std::vector<char> &passing, double averageLength)
{
    // A word that has joined since isn't asked for.
    const auto passes = [&](const Vocabulary::Count &word) { return word.first < passing.size() && passing[word.first]; };
    double points = 0;
    if (std::ranges::any_of(in.title, passes))
        points += Weight::title;
    if (std::ranges::any_of(in.labels, passes))
        points += Weight::labels;
    if (std::ranges::any_of(in.description, passes))
        points += Weight::description;
    double count = 0;
    for (const Vocabulary::Count &word : in.body)
        if (passes(word))
            count += word.second;
    if (count > 0)
        points += Weight::body * count /
            (Weight::saturation * (1 - Weight::lengthEffect + Weight::lengthEffect * in.length / averageLength) + count);
    return points;
}

static QSet<QString> wordsFound(const CountedDocument &in, const std::vector<std::vector<char>> &tests)
{
    QSet<QString> words;
    for (const Vocabulary::Counts *field : {&in.title, &in.labels, &in.description, &in.body})
        for (const auto &[number, count] : *field)
            for (const std::vector<char> &passing : tests)
                if (number < passing.size() && passing[number])
                    words.insert(vocabulary().term(number).word);
    return words;
}

// The first line that holds one of the words and isn't a heading.
static QString lineWith(const QSet<QString> &words, const QString &body)
{
    for (const QString &line : body.split('\n')) {
        const QString lower = line.toLower();
        if (!line.startsWith('#') && std::ranges::any_of(words, [&](const QString &word) { return lower.contains(word); }))
            return Text::first(Text::trimmedOfSpaces(line), 200);
    }
    return {};
}

QList<Knowledge::Hit> Knowledge::search(
    const QString &question, const QList<KnowledgeBundle> &bundles, const QString &type, const QString &tag, qsizetype limit)
{
    std::vector<Candidate> found = candidates(bundles, type, tag);
    const QList<Term> asked = Words::asked(question);
    double length = 0;
    for (const Candidate &candidate : found)
        length += candidate.counted->length;
    const double averageLength = std::max(1.0, length / std::max<size_t>(found.size(), 1));

    std::vector<std::vector<char>> direct, related;
    std::vector<double> covered(found.size());
    for (const Term &term : asked) {
        const bool isLong = Text::count(term.word) >= 4;
        const QStringList stems = Words::stems(term.word) + QStringList{term.stem};
        std::vector<char> passing = vocabulary().passing([&](const Term &other) {
            return other.word == term.word || stems.contains(other.stem) || (isLong && other.word.startsWith(term.word));
        });
        std::vector<double> all(found.size());
        const auto weigh = [&] {
            for (size_t at = 0; at < found.size(); ++at)
                all[at] = points(*found[at].counted, passing, averageLength);
            return std::ranges::count_if(all, [](double points) { return points > 0; });
        };
        const double documents = weigh(), share = documents > 0 ? 1 : Weight::related;
        if (documents > 0) {
            direct.push_back(passing);
        } else {
            // No document has the word: one that means nearly the same will do.
            const QStringList others = Words::related(term.stem, question);
            if (others.isEmpty())
                continue;
            passing = vocabulary().passing([&](const Term &other) { return others.contains(other.stem) || others.contains(other.word); });
            weigh();
            related.push_back(passing);
        }
        const double rarity = std::log((found.size() - documents + 0.5) / (documents + 0.5) + 1);
        for (size_t at = 0; at < found.size(); ++at) {
            found[at].score += share * all[at] * rarity;
            covered[at] += all[at] > 0 ? share : 0;
        }
    }
    if (!asked.isEmpty()) {
        for (size_t at = 0; at < found.size(); ++at)
            found[at].score *= 1 - Weight::coverage + Weight::coverage * covered[at] / asked.size();
        std::erase_if(found, [](const Candidate &candidate) { return candidate.score <= 0; });
        std::ranges::stable_sort(found, [](const Candidate &left, const Candidate &right) {
            return left.score != right.score ? left.score > right.score : left.file.id < right.file.id;
        });
    }

    QList<Hit> hits;
    for (const Candidate &candidate : found) {
        if (hits.size() >= limit)
            break;
        const QSet<QString> words = wordsFound(*candidate.counted, direct);
        const QSet<QString> others = words.isEmpty() ? wordsFound(*candidate.counted, related) : QSet<QString>();
        const std::optional<KnowledgeDocument> whole = asked.isEmpty() ? std::nullopt : document(candidate.file);
        Hit hit{.bundle = *candidate.bundle,
            .document = candidate.counted->document,
            .line = whole ? lineWith(words.isEmpty() ? others : words, whole->body) : QString(),
            .related = others.values()};
        std::ranges::sort(hit.related);
        hits.append(hit);
    }
    return hits;
}

QList<Knowledge::AssetHit> Knowledge::searchAssets(const QString &question, const QList<KnowledgeBundle> &bundles, qsizetype limit)
{
    static const QRegularExpression between("[^\\p{L}\\p{N}]+");
    QStringList words = question.toLower().split(between, Qt::SkipEmptyParts);
    words.removeIf([](const QString &word) { return Text::count(word) < 3; });
    QList<std::pair<qsizetype, AssetHit>> found;
    for (const KnowledgeBundle &bundle : words.isEmpty() ? QList<KnowledgeBundle>() : bundles) {
        for (const KnowledgeAsset &asset : assets(bundle)) {
            const QString text = (QString(asset.name).replace('-', ' ') + ' ' + asset.description).toLower();
            const qsizetype hits = std::ranges::count_if(words, [&](const QString &word) { return text.contains(word); });
            if (hits > 0 && 2 * hits >= words.size())
                found.append({hits, {bundle, asset}});
        }
    }
    std::ranges::stable_sort(found, std::greater(), &std::pair<qsizetype, AssetHit>::first);
    QList<AssetHit> hits;
    for (const auto &[count, hit] : found.mid(0, limit))
        hits.append(hit);
    return hits;
}
