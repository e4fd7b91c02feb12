#include "Knowledge/Bundles.h"
#include "Knowledge/KnowledgeSearch.h"

class KnowledgeSearch : public Bundles { };

TEST_F(KnowledgeSearch, FindsTheBestAnswerFirst)
{
    put("refunds.md", "---\ntype: Policy\ntitle: Refund policy\n---\n# Refunds\n\nWe pay customers back within a week.");
    put("shipping.md", "---\ntype: Policy\ntags: [post]\n---\nParcels leave on Monday. A refund takes longer.");
    put("bicycles.md", "---\ntype: How-to\n---\nHow to mend a bicycle.");
    put("chart-of-prices.png", "x");
    const auto found = [&](const QString &question, const QString &type = {}, const QString &tag = {}) {
        QStringList found;
        for (const Knowledge::Hit &hit : Knowledge::search(question, {notes}, type, tag, 10))
            found.append(hit.document.id + (hit.line.isEmpty() ? QString() : ": " + hit.line) +
                (hit.related.isEmpty() ? QString() : " (" + hit.related.join(", ") + ')'));
        return found;
    };
    EXPECT_EQ(found("What about refunds?"), (QStringList{"refunds", "shipping: Parcels leave on Monday. A refund takes longer."}));
    EXPECT_EQ(found("refund", "policy", "Post"), QStringList("shipping: Parcels leave on Monday. A refund takes longer."));
    EXPECT_EQ(found("customer"), QStringList("refunds: We pay customers back within a week."));
    EXPECT_EQ(found("bike"), QStringList("bicycles: How to mend a bicycle. (bicycle, bicycles)"));
    EXPECT_EQ(found("?!"), (QStringList{"bicycles", "refunds", "shipping"}));
    EXPECT_EQ(found("zebra"), QStringList());
    put("crypto.md", "Call `crypto.randomUUID()`, new in 18.12.1. Its settings stand in config.yaml; see wiki.example.org.");
    for (const char *name : {"randomUUID", "crypto.randomUUID", "yaml", "example.org", "18.12.1"})
        EXPECT_EQ(found(name).value(0).section(':', 0, 0), "crypto") << name;

    EXPECT_EQ(Knowledge::searchAssets("the prices of it", {notes}, 5).size(), 1);
    EXPECT_EQ(Knowledge::searchAssets("of it", {notes}, 5).size(), 0);
}
