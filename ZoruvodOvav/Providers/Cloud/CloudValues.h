#pragma once

#include <QString>
#include <QUrl>

// What the hosted service is known by. There is no such service yet, so its address is empty and its marks are our own; the pages of the
// payment service are public.
struct CloudValues {
    QString address{}; // where it answers: "https://" and its host

    QString feedbackMail{}, supportMail{}; // where its maker reads letters; left empty, nobody is sent there

    // How its tokens and proofs begin, by which a client knows them. A longer mark begins with the shorter one of its kind.
    QString memberAccess = "member_", productionAccess = "member_live_", sandboxAccess = "fixture_";
    QString rotation = "rotate_", memberRotation = "rotate_member_", productionRotation = "rotate_member_live_";
    QString recoveryProof = "recovery_", productionRecovery = "recovery_live_";
    QString linkProof = "link_";

    QString sandboxMail = "example.test"; // the one domain at which the sandbox takes addresses

    QString checkoutHost = "checkout.stripe.com", portalHost = "billing.stripe.com";
    QString liveCheckout = "cs_live_", testCheckout = "cs_test_";
    QString checkoutVersion = "v1_"; // follows either of them in the service's own names for a checkout
    QString returnMark = "returned:"; // goes into the proof with which the payment's page leads back

    static const CloudValues &known();

    // The known address, or the one that the preference "address.pellar-cloud" puts in its place. Empty when there is none: it is HTTPS,
    // or HTTP on 127.0.0.1.
    static QUrl chosenAddress();
};
