#pragma once

#include <QDialog>
#include <string>

class QTextBrowser;

// The manual that comes with the program: Markdown pages in its folder "manual". The table "links.tsv" there leads from
// every help number and page name to a page and a heading, "spectrometer.md#dipoles".

inline constexpr std::string_view ManualScheme = "manual:";    // before such a place, as an address for User::OpenPage

std::string FindManualPlace(const std::string& page);    // "help/18018.html" stands for a number; "" when it has none
QString HeadingAnchor(const QString& heading);           // "Slits and acceptances" is "slits-and-acceptances"

// A plain window on the manual, which can be read and scrolled beside every dialog. A modal one gets a window of its own
// that closes with it.
class ManualWindow : public QDialog {
public:
    static ManualWindow* Open(const QString& place);
    QTextBrowser& Text() const { return *text; }

protected:
    bool event(QEvent* event) override;

private:
    explicit ManualWindow(QWidget* parent);
    void GoTo(const QString& place);
    void Typeset();

    QTextBrowser* text;
    QStringList history;
};
