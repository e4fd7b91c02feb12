/*
 * Turns a step's words into paths below the creation's folder and hands them to the SVG classes; a
 * problem they return as text becomes a Failure, which ends the step.
 */
#include "Creations/Kinds/Shared/SharedSteps.h"

#include "Platform/Failure.h"
#include "Web/SVGEmbed.h"
#include "Web/SVGPicture.h"

static void failWith(const std::optional<QString> &problem)
{
    if (problem)
        throw Failure(*problem);
}

void SharedSteps::embed(const StageStep &step, const Creation &creation)
{
    failWith(SVGEmbed::embed(creation.folder + '/' + step.words[0], creation.folder + '/' + step.words[1], creation.folder));
}

void SharedSteps::draw(const StageStep &step, const Creation &creation)
{
    failWith(SVGPicture::drawAll(creation.folder + '/' + step.words[0]));
}
