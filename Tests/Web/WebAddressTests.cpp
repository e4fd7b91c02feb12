#include "Platform/Programs/Programs.h"
#include "Web/MultipartForm.h"
#include "Web/WebAddress.h"

#include <gtest/gtest.h>

TEST(WebAddress, KnowsWhatIsLocal)
{
    for (const char *host : {"", "[.]", "LocalHost", "a.localhost.", "printer.local", "0.1.2.3", "10.1.1.1", "127.1", "100.64.0.1",
             "169.254.1.1", "172.16.0.1", "172.31.255.255", "192.168.1.1", "[::1]", "::", "fe80::1", "fd12::1", "::ffff:192.168.1.1"})
        EXPECT_TRUE(WebAddress::isLocal(QString(host))) << host;
    for (const char *host : {"8.8.8.8", "100.63.255.255", "100.128.0.1", "172.15.0.1", "172.32.0.1", "fec0::1", "2001:db8::1",
             "::ffff:8.8.8.8", "::2", "nobody.invalid"})
        EXPECT_FALSE(WebAddress::isLocal(QString(host))) << host;
}

TEST(WebAddress, TakesOneWWWForTheSameSite)
{
    EXPECT_TRUE(WebAddress::sameSite("www.Example.com", "example.com"));
    EXPECT_FALSE(WebAddress::sameSite("www.www.example.com", "example.com"));
    EXPECT_FALSE(WebAddress::sameSite("docs.example.com", "example.com"));
}

TEST(MultipartForm, IsReadByAnotherProgram)
{
    MultipartForm form;
    form.add("prompt", "Grüße\r\nfrom --here");
    form.add("image", QByteArray("\0\r\n--\xFF", 6), "a \"b\"\r\nX: y.png", "image/png");
    const QByteArray message = "Content-Type: " + form.contentType().toUtf8() + "\r\n\r\n" + form.data();
    const ProgramResult result = Programs::run({.program = "python3",
        .arguments = {"-c",
            "import sys, email, email.policy\n"
            "for part in email.message_from_bytes(sys.stdin.buffer.read(), policy=email.policy.HTTP).iter_parts():\n"
            "  at = dict(part['content-disposition'].params)\n"
            "  print(at['name'], at.get('filename'), part.get('content-type'), part.get_payload(decode=True).hex())"},
        .input = message});
    EXPECT_EQ(QString(result.output),
        "prompt None None " + QByteArray("Grüße\r\nfrom --here").toHex() + "\nimage a bX: y.png image/png 000d0a2d2dff\n")
        << result.errors.constData();
}
