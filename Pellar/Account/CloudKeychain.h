#pragma once

#include "Providers/Cloud/CloudSession.h"

// Keeps the token of a sign-in in the user's keyring, so that it outlives the program.
class CloudKeychain : public CloudCredentials {
public:
    // That of the running program, for the address of the service that is used: no other address gets the token.
    static std::shared_ptr<CloudKeychain> ofThisProgram();
    explicit CloudKeychain(const QString &service) : service_(service) { }

    std::optional<QString> load() override;
    void replace(const std::optional<QString> &token) override;

    // Whether this computer had no keyring when it was last needed.
    bool isMissing() const { return isMissing_; }

private:
    template <class Work>
    auto attempt(Work work);

    const QString service_;
    std::atomic<bool> isMissing_ = false;
};
