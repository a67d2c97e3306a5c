# Runs a part of a script. It has a file of its own, as that is what "exit" ends.
. ([Lumra.Script]::Part)
[Lumra.Script]::End = 'Whole'
