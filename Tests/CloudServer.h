#pragma once

#include "LocalServer.h"
#include "Platform/JsonName.h"
#include "Platform/Names.h"
#include "Providers/Cloud/CloudSession.h"

// Pellar Cloud, played on this computer: accounts with their codes and tokens, the plan and its payment, files and generations. It keeps a
// book of what was charged, and remembers the keys of requests, so that one that comes again is done once.
//   CloudServer cloud;
//   CloudClient client = cloud.client();
//   cloud.upset("POST generations", CloudServer::Trouble::Lost);
//   ...
//   EXPECT_EQ(cloud.book().size(), 1);
class CloudServer {
public:
    enum class Trouble {
        Refused, // 403
        Busy, // 429
        Broken, // 503: not done
        Cut, // the connection ends before anything was done
        Lost, // it ends afterwards
        Torn, // done, and the answer breaks off
        Silent, // done, and never answered
        Nonsense, // done, and answered with something else
        Endless, // done, and the answer doesn't end
        Moved, // leads elsewhere
    };

    struct Letter {
        QString to, about, code;
    };
    struct Charge {
        QString key, what, account;
        bool operator==(const Charge &) const = default;
    };

    // What the hosted model says to a turn, or to a plain prompt: its "text", and "calls", each with a "name" and its "arguments".
    using Model = std::function<Json(const Json &agent, const QString &prompt)>;

    explicit CloudServer(CloudClient::Service service = CloudClient::Service::Production, Model model = {}); // without one: it echoes
    ~CloudServer();

    QUrl address() const;
    CloudClient client() const;
    QList<LocalServer::Request> requests() const;

    // The next requests that begin so ("POST generations", "GET ") get into trouble.
    void upset(const QString &beginning, Trouble trouble, int times = 1);
    void calm();

    // Puts its clock forward.
    void pass(std::chrono::seconds time);

    QList<Charge> book() const;
    QList<Letter> letters() const;
    QString code() const; // the last that was sent

    // The payment page of the checkouts that are open. Both say how many there were.
    int pay();
    int cancelPayment();

    // For tests that aren't about signing in: a member with the plan, signed in elsewhere. Gives the refresh token of a new sign-in.
    QString member(const QString &email, const QString &status = "active");

    std::chrono::seconds tokenLife{3600};
    std::chrono::milliseconds pace{0}; // between the words of a reply
    std::chrono::milliseconds delay{0}; // of each answer
    std::chrono::seconds pictureTime{0}; // until a picture is finished; while it isn't, it is `reserved`
    bool repeatsRefresh = false; // gives the same tokens again to whoever has lost them
    std::function<void(const Letter &)> onLetter{};
    std::function<void(const Charge &)> onCharge{};

private:
    class Desk;
    const std::unique_ptr<Desk> desk_; // the last: it uses all of the above
};
template <>
inline constexpr auto namesOf<CloudServer::Trouble> =
    std::array{"refused", "busy", "broken", "cut", "lost", "torn", "silent", "nonsense", "endless", "moved"};

// Keeps a sign-in as a keyring does.
struct KeptToken : CloudCredentials {
    std::optional<QString> load() override { return isLocked ? throw CloudFailure(CloudFailure::Storage) : token; }
    void replace(const std::optional<QString> &next) override
    {
        if (isLocked)
            throw CloudFailure(CloudFailure::Storage);
        token = next;
    }
    std::optional<QString> token;
    bool isLocked = false;
};
