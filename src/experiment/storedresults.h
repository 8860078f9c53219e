#pragma once

#include <string>
#include <vector>

class DocumentWriter;
struct DocumentSection;

// The long lists of a document. Readers return "" or what the user should know.
void WriteUserCrossSections(DocumentWriter& writer);
std::string ReadUserCrossSections(const std::vector<DocumentSection>& sections);
void WriteResults(DocumentWriter& writer);
std::string ReadResults(const std::vector<DocumentSection>& sections);
