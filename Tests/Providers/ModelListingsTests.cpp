#include "LocalServer.h"
#include "Platform/Preferences.h"
#include "Providers/ModelListings.h"

#include <gtest/gtest.h>

struct Listing : testing::Test {
    ~Listing() override
    {
        for (const QString &provider : ModelListings::providers)
            Preferences::shared().remove("address." + provider);
    }

    // Lists the models of a vendor that answers by what is asked: the target's end leads to a status and a body.
    static QList<ListedModel> list(const QString &provider, const QMap<QString, std::pair<int, QByteArray>> &answers)
    {
        const LocalServer server([&](const auto &request, auto &client) {
            for (const auto &[end, answer] : answers.asKeyValueRange())
                if (request.target.endsWith(end))
                    return client.reply(answer.first, answer.second);
            client.reply(501);
        });
        Preferences::shared().set("address." + provider, server.origin());
        return ModelListings::models(provider, "sk-1234");
    }

    static QStringList described(const QList<ListedModel> &models)
    {
        QStringList lines;
        for (const ListedModel &model : models)
            lines.append(QStringList{model.reference(), model.name, nameOf(model.category), model.inputs.join('+'),
                QString::number(model.contextWindow.value_or(0)),
                model.made ? model.made->toUTC().toString(Qt::ISODate) : QString("undated")}
                             .join(' '));
        return lines;
    }
};

TEST_F(Listing, ReadsEachVendorsList)
{
    EXPECT_EQ(
        described(list("anthropic",
            {{"?limit=1000", {200, R"({"data":[{"id":"a","created_at":"2025-01-01T00:00:00Z","max_input_tokens":5,"capabilities":
                      {"pdf_input":{"supported":true},"image_input":{"supported":true}}},{"id":""}],"has_more":true,"last_id":"a&b"})"}},
                {"?limit=1000&after_id=a%26b", {200, R"({"data":[{"id":"b","display_name":"B","created_at":"2026-01-01T00:00:00Z"}]})"}}})),
        (QStringList{"anthropic/b B text  0 2026-01-01T00:00:00Z", "anthropic/a a text image+pdf 5 2025-01-01T00:00:00Z"}));
    EXPECT_EQ(described(list("openai", {{"/v1/models", {200, R"({"data":[{"id":"z"},{"id":"gpt-image","created":1700000000},
                      {"id":"dall-e","created":1700000000},{"id":"sora","created":1700000001}]})"}}})),
        (QStringList{"openai/sora sora video  0 2023-11-14T22:13:21Z", "openai/dall-e dall-e image  0 2023-11-14T22:13:20Z",
            "openai/gpt-image gpt-image image  0 2023-11-14T22:13:20Z", "openai/z z text  0 undated"}));
    EXPECT_EQ(described(list("google", {{"", {200, R"({"models":[{"name":"models/veo-image","displayName":"Veo","inputTokenLimit":8},
                      {"name":"models/"}],"nextPageToken":"more"})"}}})),
        QStringList{"google/veo-image Veo video  8 undated"}); // the same page each time
    EXPECT_EQ(described(list("xai",
                  {{"/language-models", {200, R"({"models":[{"id":"g","input_modalities":["text"]}]})"}},
                      {"/video-generation-models", {200, R"({"models":[{"id":"v"}]})"}}})),
        (QStringList{"xai/g g text text 0 undated", "xai/v v video  0 undated"}));
}

TEST_F(Listing, TellsARefusedKeyFromAnyOtherFailure)
{
    struct Case {
        QString provider;
        int status;
        QByteArray body;
        QString message;
        bool refusedKey;
    };
    for (const Case &which : QList<Case>{
             {"openai", 401, R"({"error":{"message":"Bad key: sk-1234."}})", "OpenAI didn't accept the key: Bad key: ….", true},
             {"google", 400, R"({"error":{"code":400}})", "Google didn't accept the key: HTTP 400", true},
             {"openai", 400, R"({"error":"No."})", "OpenAI didn't list its models (HTTP 400): No.", false},
             {"xai", 501, "", "xAI didn't list its models (HTTP 501): HTTP 501", false},
             {"openai", 403, "<html>Log in to the Wi-Fi", "OpenAI didn't list its models (HTTP 403): HTTP 403", false},
             {"openai", 200, "<html>Log in to the Wi-Fi", "OpenAI didn't list its models (HTTP 200): HTTP 200", false},
         }) {
        try {
            list(which.provider, {{"", {which.status, which.body}}});
            ADD_FAILURE() << qPrintable(which.message);
        } catch (const ListingFailure &failure) {
            EXPECT_EQ(failure.message(), which.message);
            EXPECT_EQ(failure.refusedKey(), which.refusedKey);
        }
    }
    EXPECT_THROW(ModelListings::models(" xai", "key"), ListingFailure);
}
