#include "Formats/Documents/HTMLText.h"

#include <gtest/gtest.h>

TEST(HTMLText, TellsWhatAPageSays)
{
    const HTMLText::Page page = HTMLText::extract(R"(<!DOCTYPE html><head><title>
 Ann &amp; Bob </title><style>p{}</style></head><body><!-- a <p> --><NAV>menu</NAV><header>Top</header>
<h2 class="a">News</h2><p>One<br class="b">two&nbsp; three</p>



<ul><li><a href="/a?x=1&amp;y=2"><b>First</b></a></li><li><a href='mailto:a@b.c'>Mail</a> <a href="/i"><img></a></li></ul>
<table><tr><td>1</td><td>2</td></tr></table><script>if (a < b) "<p>"</script><noscript>no</noscript>a &lt;b&gt; c <script>left open)",
        QUrl("https://x.org/b/c"));
    EXPECT_EQ(page.title, "Ann & Bob");
    EXPECT_EQ(page.text, "Top\n\n## News\n\nOne\ntwo three\n\n- First (https://x.org/a?x=1&y=2)\n- Mail\n\n1 2\n\na <b> c left open");
}

TEST(HTMLText, KeepsWhatSpacesSignsAndPlacesMean)
{
    const std::pair<const char *, const char *> pages[] = {
        {"2<sup>32</sup>, a < b, zpipe <foo.txt >foo.z, <3, x <ö y", "2^32, a < b, zpipe foo.z, <3, x <ö y"},
        {"<PRE class='a b'><b>web:</b>\n  <i c=' '><u>image</u>: x</i>\n&nbsp;\tdb:\n</PRE> a  b", "web:\n  image: x\n \tdb:\n\na b"},
        {"<pre>a<pre> b</pre>  c", "a\n b\nc"},
        {"<table><tr><th>Plan<th>Month<th>Year<tr><td>Basic<td><td>90 €<td>&nbsp;<tr><td><img alt=Yes><td><svg><title>No "
         "&amp; never</title></svg></td><td><i title='x y'></i></td></tr></table>",
            "Plan Month Year\nBasic (no text) 90 € (no text)\nYes No & never x y"},
        {"<table><tr><td></td><td><table><tr><th>A</th><th></th></tr></table></td></tr></table>", "A (no text)"},
        {"<script>'<!--'</script>In <!-- <script> --> between<!-- end -->", "In between"},
        {"<!--<base href='/no/'>--><head><BASE target=x href=/shop/></head><a href='a'>A</a>", "A (https://x.org/shop/a)"},
    };
    for (const auto &[page, text] : pages)
        EXPECT_EQ(HTMLText::extract(page, QUrl("https://x.org/b/c")).text, text) << page;
}

TEST(HTMLText, DecodesCharacterReferencesOnce)
{
    EXPECT_EQ(HTMLText::decoded("&#65;&#x41;&#x1F30D;&amp;lt;&AMP;&unknown;&euro &#xD800;&#1114112;&#99999999999;."),
        "AA🌍&lt;&AMP;&unknown;&euro .");
}

TEST(HTMLText, ReadsWhatIsLeftOpenInTime)
{
    for (const QString piece : {"<a href=\"x\" ", "<a href=x ", "<a href=\"x\">", "<script>", "<!--", "<", "&", "<title", "<pre>",
             "<pre> \f<b ", "<table><th>", "<td>", "<td alt=\"", "<td><svg>", "<base href ", "<sup>"})
        EXPECT_EQ(HTMLText::extract(piece.repeated(50'000) + "></pre>").title, "") << qPrintable(piece);
}
